import { isRecord } from './is-record';

/** The text of a chat message, which comes whole or in parts; null where it has none. What a model thought is no part of it. */
export function messageText(content: unknown): string | null {
  if (typeof content === 'string') return content;
  return Array.isArray(content) ? content.map(partText).join('') : null;
}

function partText(part: unknown): string {
  if (typeof part === 'string') return part;
  if (!isRecord(part) || /think|reason/.test(String(part.type))) return '';
  return typeof part.text === 'string' ? part.text : '';
}
