import { findText, textBytes } from './lexer';

/** Decodes a text string, such as a title or the name of a layer. */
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

/**
 * Decodes a name or string with an unknown encoding. Uses UTF-8 if it is valid, since most programs write it.
 */
export function readableName(bytes: string): string {
  if (!/[\x80-\xff]/.test(bytes)) return bytes;
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(textBytes(bytes));
  } catch {
    return bytes;
  }
}

/** How many bytes may precede the header of a file. */
const HEADER_SEARCH = 1024;

/** Returns the offset of the PDF header; -1 if there is none. */
export function pdfHeaderOffset(bytes: Uint8Array): number {
  return findText(bytes, '%PDF-', 0, Math.min(HEADER_SEARCH + 4, bytes.length - 1));
}

export function isPdfBytes(bytes: Uint8Array): boolean {
  return pdfHeaderOffset(bytes) >= 0;
}
