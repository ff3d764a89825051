import { isRecord } from './is-record';

/**
 * Returns the text of a chat message, whose content is a text or a list of parts. Null if it has none. Leaves
 * out the reasoning of a model.
 */
export function messageText(content: unknown): string | null {
  if (typeof content === 'string') return content;
  return Array.isArray(content) ? content.map(partText).join('') : null;
}

function partText(part: unknown): string {
  if (typeof part === 'string') return part;
  if (!isRecord(part) || /think|reason/.test(String(part.type))) return '';
  return typeof part.text === 'string' ? part.text : '';
}
