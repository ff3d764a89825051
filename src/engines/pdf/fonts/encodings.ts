import encodingTables from './tables/encodings.txt?raw';
import { once, readTable } from './tables/read-table';

/** The names of glyphs by their codes. */
export type Encoding = ReadonlyMap<number, string>;

const encodings = once(() => {
  const tables = readTable(encodingTables);
  return new Map([...tables].map(([name, words]): [string, Encoding] => [name, namesByCode(words)]));
});

/**
 * An encoding of the standard, such as `WinAnsiEncoding`; null for other names. `ExpertEncoding` is that of CFF fonts,
 * `MacExpertEncoding` that of PDF files.
 */
export const encodingNamed = (name: string): Encoding | null => encodings().get(name) ?? null;

export const standardEncoding = (): Encoding => encodingNamed('StandardEncoding')!;

/** Reads numbers, each the code of the name after it; further names have the codes that follow. */
function namesByCode(words: readonly string[]): Encoding {
  const names = new Map<number, string>();
  let code = 0;
  for (const word of words) {
    if (/^\d/.test(word)) code = Number(word);
    else names.set(code++, word);
  }
  return names;
}
