/*
 * Checks which text, widths and vertical positions fonts give for the bytes of a string. Each test
 * writes a font dictionary as PDF source, which a helper parses and hands to `pdfFontFor`, and
 * then compares the decoded glyphs. No font file is embedded, so the results come from the
 * dictionary and built-in tables.
 */
import { describe, expect, test } from 'vitest';
import { PdfLexer, textBytes } from '../objects/lexer';
import { PdfParser } from '../objects/parser';
import { PdfDict, PdfStream } from '../objects/values';
import { pdfFontFor } from './font-cache';
import type { PdfFont } from './pdf-font';

/** Returns a font for a dictionary. Entries in `streams` become streams. */
function fontOf(text: string, streams: Record<string, string> = {}): PdfFont {
  const dict = new PdfParser(new PdfLexer(textBytes(`<< ${text} >>`))).getObj() as PdfDict;
  for (const [key, data] of Object.entries(streams))
    dict.set(key, new PdfStream(new PdfDict(), textBytes(data)));
  return pdfFontFor({ fetch: value => value ?? null }, dict, new Map())!;
}
const textOf = (font: PdfFont, text: string) => font.decode(text).map(({ unicode }) => unicode);
const widths = (font: PdfFont, text: string) =>
  font.decode(text).map(({ width }) => Number(width.toFixed(4)));

describe('fonts of single bytes', () => {
  test('name their codes', () => {
    const font = fontOf('/Subtype /TrueType /Encoding << /Differences [32 /space /alpha 65 /B] >>');
    // `Differences` names the codes 32, 33 and 65. The codes 66 and 128 fall back to the Windows
    // encoding, the usual one for TrueType.
    expect(textOf(font, ' !AB\x80')).toEqual([' ', 'α', 'B', 'B', '€']);
    expect(font.decode(' !').map(({ space }) => space)).toEqual([true, false]);
    const told = '1 beginbfchar <41> <00660066> endbfchar';
    expect(textOf(fontOf('/Subtype /Type1', { ToUnicode: told }), 'AB')).toEqual(['ff', 'B']);
  });

  test('of symbols keep their own codes', () => {
    expect(textOf(fontOf('/Subtype /Type1 /BaseFont /ZapfDingbats'), '4l')).toEqual(['✔', '●']);
    // The named encoding would give `a`, `b` and `W`, but the one of the symbol font wins.
    const symbols = fontOf('/Subtype /Type1 /BaseFont /Symbol /Encoding /WinAnsiEncoding');
    expect(textOf(symbols, 'abW')).toEqual(['α', 'β', 'Ω']);
  });

  test('are as wide as the file says, or as the standard font', () => {
    // Code 65 is the first entry, 500. Code 66 is past the list and gets `MissingWidth`.
    const told = fontOf('/FirstChar 65 /Widths [500] /FontDescriptor << /MissingWidth 250 >>');
    expect(widths(told, 'AB')).toEqual([0.5, 0.25]);
    expect(widths(fontOf('/BaseFont /Helvetica'), 'W i')).toEqual([0.944, 0.278, 0.222]);
    expect(widths(fontOf('/BaseFont /Courier-Bold'), 'Wi')).toEqual([0.6, 0.6]);
    const drawn = fontOf('/Subtype /Type3 /FontMatrix [0.01 0 0 0.01 0 0] /FirstChar 65 /Widths [50]');
    expect(widths(drawn, 'A')).toEqual([0.5]);
  });
});

describe('fonts of several bytes', () => {
  test('have widths for single glyphs and for ranges, however long', () => {
    // Glyphs 1 and 2 have their own widths, 10 to 20 share 700, and glyph 3 gets the default. The
    // last range is too long to store a width per glyph.
    const font = fontOf(`/Subtype /Type0 /Encoding /Identity-H /ToUnicode /Identity-H
      /DescendantFonts [<< /DW 900 /W [1 [500 600] 10 20 700 30 2000000000 100] >>]`);
    expect(widths(font, '\0\x01\0\x02\0\x03\0\x0f\x99\x99')).toEqual([0.5, 0.6, 0.9, 0.7, 0.1]);
    expect(textOf(font, '\0A')).toEqual(['A']);
    expect(textOf(fontOf('/Subtype /Type0 /Encoding /Identity-H'), '\0A')).toEqual(['']);
  });

  test('tell their letters without their file, if their glyphs have the usual order', () => {
    const missing = (name: string) => fontOf(`/Subtype /Type0 /Encoding /Identity-H /BaseFont /${name}`);
    // `V` is 86, or 57 + 29, but `é` is 233 and not 112 + 29, so a fixed offset isn't enough to
    // pass.
    expect(textOf(missing('ArialMT'), '\0\x39\0\x70\0\xac\0\xe2').join('')).toBe('VéÀŠ');
    expect(textOf(missing('Calibri'), '\0\x39')).toEqual(['']);
  });

  test('go down where they are vertical', () => {
    const font = fontOf(`/Subtype /Type0 /Encoding /Identity-V
      /DescendantFonts [<< /W2 [7 [-500 250 800]] >>]`);
    // Glyph 1 isn't in `W2`, so it moves by half the default width of 1000 and goes down by a full
    // size.
    expect(font.decode('\0\x01\0\x07')).toMatchObject([
      { vx: -0.5, vy: -0.88, advance: -1 },
      { vx: -0.25, vy: -0.8, advance: -0.5 },
    ]);
  });
});
