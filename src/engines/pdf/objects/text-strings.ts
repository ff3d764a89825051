import { findText, textBytes } from './lexer';

/** A text for people, such as a title or the name of a layer. */
export function decodeTextString(value: unknown): string {
  if (typeof value !== 'string') return '';
  if (value.startsWith('\xfe\xff')) {
    let text = '';
    for (let i = 2; i + 1 < value.length; i += 2)
      text += String.fromCharCode(value.charCodeAt(i) * 256 + value.charCodeAt(i + 1));
    return text;
  }
  if (value.startsWith('\xef\xbb\xbf')) return new TextDecoder().decode(textBytes(value));
  return readableName(value);
}

/** The text of a name or string that says nothing about its encoding: UTF-8 where it can be, as most programs write it. */
export function readableName(bytes: string): string {
  if (!/[\x80-\xff]/.test(bytes)) return bytes;
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(textBytes(bytes));
  } catch {
    return bytes;
  }
}

/** How far from the start of a file its header may stand. */
const HEADER_SEARCH = 1024;

/** Where the header of a PDF file stands; -1 for other files. */
export function pdfHeaderOffset(bytes: Uint8Array): number {
  return findText(bytes, '%PDF-', 0, Math.min(HEADER_SEARCH + 4, bytes.length - 1));
}

export function isPdfBytes(bytes: Uint8Array): boolean {
  return pdfHeaderOffset(bytes) >= 0;
}
