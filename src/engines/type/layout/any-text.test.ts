/*
 * Lays out random texts in random frames and checks rules that hold for whatever comes out, rather
 * than exact positions. The first property follows the text through its lines and then sends each
 * caret position back through hit testing. The second checks that lines keep to the width of their
 * frame, with tabs and indents among the settings.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { ParaAttrs } from '../../../core/document/text-types';
import { caretGeometry, charIndexAtPoint } from './caret';
import { layoutText } from './layout';

/**
 * Several pieces are one visible character made of more than one code unit, such as the joined
 * emoji, the flag, and the e with its combining accent.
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
  // Segments are graphemes by default, and their indexes count code units, as layout offsets do.
  // The end of the text starts no segment and is added by hand.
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
        // Between two lines at most one paragraph break may be left out. Any other character, a
        // forced line break included, has to belong to a line.
        expect(text.slice(end, line.start)).toBe(end === line.start ? '' : '\n');
        expect(whole).toContain(line.start);
        end = line.end;
      }
      // Lines that overflow the frame may be absent, so only a text that fits has to be reached to
      // its end.
      if (!layout.overflow) expect(end).toBe(text.length);
      for (const offset of whole) {
        const { x, y } = caretGeometry(layout, offset);
        // The caret may come back at another boundary, since two offsets can share a place, but
        // never inside a visible character.
        expect(whole).toContain(charIndexAtPoint(layout, x, y));
      }
    }),
    { numRuns: 500 },
  );
});

it('lines end within their frame, tabs or not', () => {
  const pieces = fc.array(fc.constantFrom('word ', 'hyphenation ', 'I', '\t', '  ', '日本', '\u3000', '-'), {
    maxLength: 25,
  });
  const attrs = fc.record({
    align: fc.constantFrom('left', 'right', 'justify', 'justify-all'),
    composer: fc.constantFrom('single', 'every'),
    hyphenate: fc.boolean(),
    tabs: fc.constantFrom(null, [{ pos: 100, align: 'right' }], [{ pos: 90, align: 'center' }]),
    indentFirst: fc.constantFrom(0, 12),
  });
  fc.assert(
    fc.property(pieces, attrs, fc.constantFrom(40, 120), (parts, own, width) => {
      const para = { ...PARA_DEFAULTS, ...own } as ParaAttrs;
      const frame = { kind: 'area' as const, width, height: 5000, para };
      // `xs` counts from the line's start, so this entry is the edge after its content. A line
      // with a single character is exempt, as it can't be broken further, and 0.6 allows for small
      // excesses.
      for (const { xs, start, contentEnd } of layoutText(createText(parts.join(''), 0, 0, frame)).lines)
        if (contentEnd > start + 1) expect(xs[contentEnd - start]).toBeLessThan(width + 0.6);
    }),
    { numRuns: 1000 },
  );
});
