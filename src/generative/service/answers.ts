import { isRecord } from '../../base/is-record';
import { messageText } from '../../base/message-text';
import { GenerativeError } from './failures';

/** In characters. Much longer than any expected answer, but short enough to lay out at once. */
const LONGEST_ANSWER = 100_000;

/** Returns the text of a chat answer in any of its formats, without control characters. */
export function answerText(answer: unknown): string {
  const given = withoutThoughts(plainText(answer));
  if (given.length > LONGEST_ANSWER) throw oddAnswer();
  const text = given.replace(/\r\n?/g, '\n');
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they would make files unreadable
  return text.replace(/[\u0000-\u0008\u000b-\u001f]/g, '');
}

function plainText(answer: unknown): string {
  if (typeof answer === 'string') return answer;
  if (!answer || typeof answer !== 'object') return '';
  const { message, text } = answer as Record<string, unknown>;
  const content = isRecord(message) ? messageText(message.content) : null;
  if (content !== null) return content;
  if (typeof text === 'string') return text;
  const own = answer.toString;
  return typeof own === 'function' && own !== Object.prototype.toString ? String(answer) : '';
}

/** Removes the reasoning that some models put before the answer. Its opening tag may be missing. */
function withoutThoughts(text: string): string {
  return text.replace(/^[\s\S]*<\/think(ing)?>\s*/i, '').replace(/^\s*<think(ing)?>[\s\S]*$/i, '');
}

/**
 * Removes what models often add around a text: code fences, the delimiters of the prompt, and quotation marks
 * that aren't part of the text.
 */
export function cleanAnswer(answer: unknown, { keepQuotes = false } = {}): string {
  const text = answerText(answer)
    .trim()
    .replace(/^```[a-z]*\r?\n?/i, '')
    .replace(/\r?\n?```$/, '')
    .trim()
    .replace(/^(text:\s*)?"""/i, '')
    .replace(/"""$/, '')
    .trim();
  return !keepQuotes && /^["“”][^"]*["“”]$/.test(text) ? text.slice(1, -1).trim() : text;
}

/** Whether a text has its own quotation marks, such as a pull quote. */
export const isQuotation = (text: string): boolean => /^\s*["“”„«].*["“”»]\s*$/s.test(text);

/** Extracts the JSON value from an answer and ignores the text around it. */
export function parseJsonAnswer(answer: unknown, kind?: 'array'): unknown[];
export function parseJsonAnswer(answer: unknown, kind: 'object'): Record<string, unknown>;
export function parseJsonAnswer(answer: unknown, kind: 'array' | 'object' = 'array'): unknown {
  const [opening, closing] = kind === 'array' ? '[]' : '{}';
  const text = answerText(answer).replace(/```(json)?/gi, '');
  if (!text.trim()) throw emptyAnswer();
  const value = parsed(text.slice(Math.max(0, text.indexOf(opening)), text.lastIndexOf(closing) + 1));
  if (kind === 'array' ? Array.isArray(value) : isRecord(value)) return value;
  throw oddAnswer();
}

/** The error for an empty answer. */
export const emptyAnswer = () => new GenerativeError('The answer came back empty. Try again.');

/** The error for an answer in the wrong format. */
export const oddAnswer = () => new GenerativeError('The answer came back in an unexpected form. Try again.');

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
