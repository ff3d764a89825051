/*
 * Checks the family, weight, slant and category that `fontStyleOf` derives from a font name and an
 * optional description.
 */
import { expect, test } from 'vitest';
import { type FontDescription, fontStyleOf } from './font-style';

// Words in the name beat a described weight: "Regular" keeps 400 although 600 is stated, while
// "Text" says nothing about weight and lets 600 through. The bold flag still lifts "Light" from
// 300 to 700. Flags of 3 mean both fixed pitch and serif, and fixed pitch wins.
test.each<[string, FontDescription | undefined, object]>([
  ['Arial-BoldItalicMT', undefined, { family: 'Arial', weight: 700, style: 'italic', standard: true }],
  ['ABCDEF+MinionPro-Semibold', undefined, { family: 'Minion Pro', weight: 600, style: 'normal' }],
  ['Foo,BoldItalic', undefined, { family: 'Foo', weight: 700, style: 'italic' }],
  ['GaramondLight', undefined, { family: 'Garamond', weight: 300, style: 'normal' }],
  ['TimesNewRoman', undefined, { family: 'Times New Roman', weight: 400, category: 'serif' }],
  ['Times New Roman', undefined, { family: 'Times New Roman', weight: 400, category: 'serif' }],
  ['TimesNewRomanPS-BoldMT', { flags: 1 }, { family: 'TimesNewRoman', weight: 700, category: 'serif' }],
  ['NotoSansMono-Bold', undefined, { category: 'mono' }],
  ['Foo-Regular', { weight: 600 }, { weight: 400 }],
  ['Foo-Text', { weight: 600 }, { weight: 600 }],
  ['Foo-Light', { flags: 262_144 }, { weight: 700 }],
  [
    'Foo',
    { italicAngle: -12, flags: 3, family: ' Föö ' },
    { family: 'Föö', style: 'italic', category: 'mono' },
  ],
  ['', undefined, { family: '', weight: 400, category: 'sans', standard: false }],
])('the name %s with %o tells the style', (name, description, style) => {
  // Compares only the fields that a row lists.
  expect(fontStyleOf(name, description)).toMatchObject(style);
});
