import { encodingNamed } from '../../engines/pdf/fonts/encodings';
import type { PostScriptInterpreter } from './interpreter';
import { PsArray } from './objects';

/**
 * Returns a named encoding as an array of glyph names. Latin 1 differs from the Windows encoding only in
 * codes without letters.
 */
export function encodingArray({ names }: PostScriptInterpreter, encoding: string): PsArray {
  const isLatin = encoding === 'ISOLatin1Encoding';
  const known = encodingNamed(isLatin ? 'WinAnsiEncoding' : encoding)!;
  const nameOf = (code: number) => (isLatin && LATIN_MARKS[code]) || known.get(code) || '.notdef';
  return new PsArray(Array.from({ length: 256 }, (_, code) => names.intern(nameOf(code))));
}

/** Marks that have other codes in Latin 1. */
const LATIN_MARKS: Readonly<Record<number, string>> = Object.fromEntries([
  ...[
    'dotlessi',
    'grave',
    'acute',
    'circumflex',
    'tilde',
    'macron',
    'breve',
    'dotaccent',
    'dieresis',
    '.notdef',
    'ring',
    'cedilla',
    '.notdef',
    'hungarumlaut',
    'ogonek',
    'caron',
  ].map((name, i) => [0x90 + i, name]),
  [0x27, 'quoteright'],
  [0x60, 'quoteleft'],
  [0x2d, 'minus'],
]);
