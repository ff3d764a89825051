/*
 * Checks how East Asian text is spaced, broken into lines, turned in columns and cleaned when
 * pasted. `lines` lays out a 10-point area text for the justification and line-end cases, whose
 * numbers rest on the built-in widths. The other cases call `applyMojikumi`, `layoutText` or
 * `cleanText` directly.
 */
import { describe, expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { CharAttrs, ParaAttrs } from '../../../core/document/text-types';
import { cleanText } from './characters';
import { applyMojikumi } from './east-asian';
import { layoutText } from './layout';

/** Without a drawing surface ideographs are 5.5 and spaces 2.7 points wide. */
const lines = (text: string, width: number, para: Partial<ParaAttrs> = {}, char: Partial<CharAttrs> = {}) =>
  layoutText(
    createText(text, 0, 0, {
      kind: 'area',
      width,
      height: 500,
      char: { ...CHAR_DEFAULTS, fontSize: 10, ...char },
      para: { ...PARA_DEFAULTS, ...para },
    }),
  ).lines;

describe('spacing', () => {
  it('marks are set half width, close to each other', () => {
    const widthOf = (text: string) => {
      const [advances, kerns, sizes] = [10, 0, 10].map(value => new Float64Array(text.length).fill(value));
      applyMojikumi(text, 0, text.length, advances, kerns, sizes);
      return advances.reduce((sum, advance, i) => sum + advance + kerns[i], 0);
    };
    // In `。「` the stop gives up 5 and the bracket moves back by 5, so 20 becomes 10. In `」。` only
    // the first mark shrinks, and in `「「` only the second moves. `日a` gains a quarter em, 2.5.
    expect(['。「', '」。', '「「', '日本', '日a'].map(widthOf)).toEqual([10, 15, 15, 20, 22.5]);
  });

  it('justified lines part ideographs, and neither words nor indents', () => {
    const [{ xs }] = lines('\u3000日本ab 語日本語日本語', 50, { align: 'justify' });
    // Gap i runs from character i to the next, so it includes space added between them.
    const gaps = Array.from(xs.slice(1, 8), (x, i) => Math.round((x - xs[i]) * 100) / 100);
    // The indent, 日, 本, a, b, the space and 語.
    expect([gaps[0], gaps[3], gaps[5]]).toEqual([5.5, 5.5, 5]);
    expect(gaps[1]).toBeGreaterThan(5.5);
    expect([gaps[2], gaps[6]]).toEqual([gaps[1], gaps[1]]);
  });
});

it('lines end between marks', () => {
  // Three characters take 16.5 of the 18 points, and a fourth would need 22.
  expect(lines('日本。「語', 18, { kinsoku: 'hard' }).map(({ text }) => text)).toEqual(['日本。', '「語']);
});

it('in a column, what Unicode calls upright stands, and brackets and dashes never do', () => {
  const lying = (verticalRoman: boolean) => {
    const { chars } = layoutText(
      createText('𠮷①℃aー「…', 0, 0, { vertical: true, char: { ...CHAR_DEFAULTS, verticalRoman } }),
    );
    return chars.disp.filter((_, i) => chars.rot?.[i]).join('');
  };
  expect([lying(true), lying(false)]).toEqual(['aー「…', 'ー「…']);
});

it('pasted text has its accents and syllables in one piece, page breaks as lines, and names as they are written', () => {
  expect(cleanText('e\u0301\fa\u1112\u1161\u11ab\ufa19')).toBe('é\na한\ufa19');
});

it('bullets of symbol fonts are bullets in any font, while an icon with the same number stays', () => {
  // Unlike the two that become bullets, the last icon has no white space and text after it.
  expect(cleanText('\uf0b7\tTea\r\n  \uf071 Milk\n\uf0b7')).toBe('•\tTea\n  • Milk\n\uf0b7');
});
