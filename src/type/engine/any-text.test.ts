/*
 * Lays out random mixtures of awkward text in area frames and checks two properties of each
 * result. The lines must cover the text in order without splitting a grapheme, and a caret's
 * point, turned back into an offset, must land on a grapheme boundary.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import { createText } from '../../core/document/create-node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../core/document/node-defaults';
import { caretGeometry, charIndexAtPoint } from './caret';
import { layoutText } from './layout';

/**
 * Some pieces are one visible character but several UTF-16 units: the family takes five, the flag
 * four.
 */
const PIECES = [
  'word ',
  'hyphenation ',
  '\n',
  '\u2028',
  '\t',
  '日本',
  '。',
  '「',
  '👩‍👧',
  '🇩🇪',
  'e\u0301',
  '\u00ad',
  '—',
  '  ',
];

const settings = fc.record({
  text: fc.array(fc.constantFrom(...PIECES), { maxLength: 20 }).map(pieces => pieces.join('')),
  width: fc.constantFrom(5, 40, 120),
  vertical: fc.boolean(),
  para: fc.record({
    align: fc.constantFrom('left', 'center', 'justify', 'justify-all'),
    composer: fc.constantFrom('single', 'every'),
    hyphenate: fc.boolean(),
    kinsoku: fc.constantFrom('none', 'hard'),
    burasagari: fc.constantFrom('none', 'standard'),
  }),
});

/** Where a reader sees one character end and the next begin. */
function boundaries(text: string): Set<number> {
  const segments = new Intl.Segmenter().segment(text);
  return new Set([text.length, ...Array.from(segments, ({ index }) => index)]);
}

it('lines hold the whole text in order, and neither they nor carets part what is seen as one', () => {
  fc.assert(
    fc.property(settings, ({ text, para, ...frame }) => {
      const layout = layoutText(
        createText(text, 0, 0, {
          ...frame,
          kind: 'area',
          height: 5000,
          char: { ...CHAR_DEFAULTS },
          para: { ...PARA_DEFAULTS, ...para },
        }),
      );
      const whole = boundaries(text);
      let end = 0;
      for (const line of layout.lines) {
        // Between lines only a single '\n' may be left out; an overlap fails too, because its
        // slice is empty.
        expect(text.slice(end, line.start)).toBe(end === line.start ? '' : '\n');
        expect(whole).toContain(line.start);
        end = line.end;
      }
      // An overflowing layout may stop before the text does.
      if (!layout.overflow) expect(end).toBe(text.length);
      for (const offset of whole) {
        const { x, y } = caretGeometry(layout, offset);
        // The round trip may reach a different offset, provided it is a boundary.
        expect(whole).toContain(charIndexAtPoint(layout, x, y));
      }
    }),
    { numRuns: 500 },
  );
});
