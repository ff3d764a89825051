import { type ConvertedDxf, convertDxf, type DxfConversion } from './convert/convert-dxf';
import { parseDxf } from './read/parse-dxf';

/** Pairs, each written as "code value", as the lines of a file. */
const dxfLines = (pairs: readonly string[]): string =>
  pairs.map(pair => `${pair.replace(/^(\d+) ?/, '$1\n')}\n`).join('');

/** Returns the text of a drawing with the given sections, which contain one "code value" pair per line. */
export function dxfText(
  sections: Partial<Record<'HEADER' | 'TABLES' | 'BLOCKS' | 'ENTITIES' | 'OBJECTS', string>>,
): string {
  const pairsOf = (text: string) => text.split('\n').flatMap(line => line.trimStart() || []);
  return Object.entries(sections)
    .map(([name, text]) => dxfLines(['0 SECTION', `2 ${name}`, pairsOf(text), '0 ENDSEC'].flat()))
    .join('');
}

/** Converts a drawing whose unit is one point. */
export function converted(
  sections: Parameters<typeof dxfText>[0],
  options: DxfConversion = { unitPt: 1 },
): ConvertedDxf {
  return convertDxf(parseDxf(dxfText(sections)), options);
}
