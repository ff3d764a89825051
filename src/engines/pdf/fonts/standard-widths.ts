/*
 * Supplies glyph widths for fonts whose file states none. The table is parsed on first use, and a
 * font's style then picks the standard font whose widths apply.
 */
import { once } from '../../../base/once';
import type { FontStyle } from './font-style';
import { readTable } from './tables/read-table';
import standardWidths from './tables/standard-widths.txt?raw';

const widths = once(() => {
  const fonts = new Map<string, Map<string, number>>();
  for (const [font, words] of readTable(standardWidths)) {
    const glyphs = new Map<string, number>();
    let width = 0;
    for (const word of words) {
      // A number applies to all names after it, up to the next number: `500 a b 600 c` gives `a`
      // and `b` 500.
      if (/^\d/.test(word)) width = Number(word);
      else glyphs.set(word, width);
    }
    fonts.set(font, glyphs);
  }
  return fonts;
});

/** Returns the width of a glyph in the most similar standard font, in thousandths of the type size. */
export function standardWidth(style: FontStyle, glyph: string): number {
  // The table must have a part for each name that `closestFont` returns.
  const glyphs = widths().get(closestFont(style))!;
  return glyphs.get(glyph) ?? glyphs.get('*') ?? 500;
}

function closestFont({ category, family, weight, style }: FontStyle): string {
  if (category === 'symbol') return family === 'Symbol' ? 'Symbol' : 'ZapfDingbats';
  const isBold = weight > 550;
  if (category === 'mono') return 'Courier';
  if (category === 'sans') return isBold ? 'Helvetica-Bold' : 'Helvetica';
  if (style === 'italic') return isBold ? 'Times-BoldItalic' : 'Times-Italic';
  return isBold ? 'Times-Bold' : 'Times-Roman';
}
