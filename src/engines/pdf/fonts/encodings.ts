import { once } from '../../../base/once';
import encodingTables from './tables/encodings.txt?raw';
import { readTable } from './tables/read-table';

/** Glyph names by code. */
export type Encoding = ReadonlyMap<number, string>;

const encodings = once(() => {
  const tables = readTable(encodingTables);
  return new Map([...tables].map(([name, words]): [string, Encoding] => [name, namesByCode(words)]));
});

/**
 * Returns a standard encoding, such as `WinAnsiEncoding`; null for other names. `ExpertEncoding` is for CFF
 * fonts, `MacExpertEncoding` for PDF files.
 */
export const encodingNamed = (name: string): Encoding | null => encodings().get(name) ?? null;

export const standardEncoding = (): Encoding => encodingNamed('StandardEncoding')!;

/** Reads names by code. A number is the code of the name after it; further names have the next codes. */
function namesByCode(words: readonly string[]): Encoding {
  const names = new Map<number, string>();
  let code = 0;
  for (const word of words) {
    if (/^\d/.test(word)) code = Number(word);
    else names.set(code++, word);
  }
  return names;
}
