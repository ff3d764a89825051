import { beforeAll, describe, expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { cssFont } from '../layout/font-meter';
import { resetTextCaches } from '../layout/hooks';
import { loadHyphenationPatterns } from '../layout/hyphenate';
import { layoutText } from '../layout/layout';
import type { TextLayout, TextLine } from '../layout/layout-types';
import { measureTextWidth } from '../layout/measure-text';
import { loadFontFace, whenFontsIdle } from './load-fonts';

const FONTS = ['Inter', 'Source Serif 4', 'Lora', 'Merriweather', 'Roboto'];

const TEXTS = {
  'en-US':
    'The compositor stands before his case and sets one letter after the other into the stick. When the line is full, he parts its words with thin and thick spaces until it is exactly as long as the measure. Nobody notices good typography — everybody is wearied by the other kind, and seldom knows why.',
  'de-DE':
    'Der Setzer steht vor seinem Kasten und reiht einen Buchstaben nach dem anderen in den Winkelhaken. Ist die Zeile voll, so schließt er sie aus, bis sie genau die vorgeschriebene Breite hat. Gute Typografie bemerkt niemand; schlechte ermüdet jeden, und kaum jemand weiß, woran es eigentlich liegt.',
  'it-IT':
    'Il compositore sta davanti alla cassa e allinea una lettera dopo l’altra nel compositoio. Quando la riga è piena, distribuisce gli spazi fra le parole finché raggiunge esattamente la giustezza. Nessuno si accorge della buona tipografia; quella cattiva affatica tutti, e pochi sanno il perché.',
};

const MEASURE = 264;

function setParagraph(fontFamily: string, language: keyof typeof TEXTS): TextLayout {
  const node = createText(TEXTS[language], 0, 0, {
    kind: 'area',
    width: MEASURE,
    height: 400,
    char: { ...CHAR_DEFAULTS, fontFamily, language },
    para: { ...TEXT_PARA_DEFAULTS, align: 'justify', hyphenate: true },
  });
  return layoutText(node);
}

/** The widest word space of a line, in spaces of its font. */
function widestSpace(layout: TextLayout, line: TextLine): number {
  const space = measureTextWidth(' ', layout.chars.sty[0]);
  const gaps = Array.from(line.text.trimEnd(), (c, k) => (c === ' ' ? line.xs[k + 1] - line.xs[k] : 0));
  return Math.max(...gaps) / space;
}

beforeAll(async () => {
  await Promise.all([
    ...Object.keys(TEXTS).map(loadHyphenationPatterns),
    ...FONTS.map(font => loadFontFace(font)),
  ]);
  await whenFontsIdle();
  resetTextCaches();
});

describe.each(FONTS)('%s', font => {
  it.each(Object.keys(TEXTS) as (keyof typeof TEXTS)[])('fills its lines evenly in %s', language => {
    const layout = setParagraph(font, language);
    const full = layout.lines.slice(0, -1);
    for (const line of full) {
      const hyphen = line.hyphen ? line.extras!.at(-1)!.w : 0;
      expect(line.x + line.width + hyphen).toBeCloseTo(MEASURE, 6);
      expect(line.spread).toBe(false);
      expect(widestSpace(layout, line)).toBeLessThan(3);
    }
    expect(full.map(line => (line.hyphen ? '-' : ' ')).join('')).not.toContain('---');
  });
});

it.each(['Inter', 'Roboto', 'Playfair Display', 'Source Serif 4'])(
  'carets in %s stand where the canvas sets words',
  async font => {
    await loadFontFace(font);
    resetTextCaches();
    const surface = new OffscreenCanvas(1, 1).getContext('2d')!;
    surface.textRendering = 'geometricPrecision';
    const text = 'Efficient offices waffle “fluently” about 20x30 affine fjords, AVATARs & Co. Walk';
    for (const tracking of [0, 50]) {
      const char = { ...CHAR_DEFAULTS, fontFamily: font, fontSize: 100, tracking };
      const [line] = layoutText(createText(text, 0, 0, { char })).lines;
      surface.font = cssFont(char as ResolvedStyle);
      surface.letterSpacing = `${tracking / 10}px`;
      const width = (string: string) => surface.measureText(string).width;
      // Letters move closer to a space before them, too.
      for (const { index } of text.matchAll(/(?<= )\S/g)) {
        expect(line.xs[index]).toBeCloseTo(width(text.slice(0, index + 1)) - width(text[index]), 0);
      }
      expect(line.xs[text.length]).toBeCloseTo(width(text), 0);
    }
  },
);

it('both halves of a word that is divided between joined letters are as wide as they are drawn', async () => {
  await loadFontFace('Playfair Display');
  resetTextCaches();
  const char = { ...CHAR_DEFAULTS, fontFamily: 'Playfair Display', fontSize: 100 };
  const surface = new OffscreenCanvas(1, 1).getContext('2d')!;
  surface.textRendering = 'geometricPrecision';
  surface.font = cssFont(char as ResolvedStyle);
  const { lines } = layoutText(
    createText('of\u00adfice', 0, 0, { kind: 'area', width: 200, height: 400, char }),
  );
  expect(lines.map(({ text }) => text)).toEqual(['of\u00ad', 'fice']);
  for (const { text, width } of lines)
    expect(width).toBeCloseTo(surface.measureText(text.replace('\u00ad', '')).width, 1);
});
