import { expect, test } from 'vitest';
import { type FontDescription, fontStyleOf } from './font-style';

test.each<[string, FontDescription | undefined, object]>([
  ['Arial-BoldItalicMT', undefined, { family: 'Arial', weight: 700, style: 'italic', standard: true }],
  ['ABCDEF+MinionPro-Semibold', undefined, { family: 'Minion Pro', weight: 600, style: 'normal' }],
  ['Foo,BoldItalic', undefined, { family: 'Foo', weight: 700, style: 'italic' }],
  ['GaramondLight', undefined, { family: 'Garamond', weight: 300, style: 'normal' }],
  ['TimesNewRoman', undefined, { family: 'Times New Roman', weight: 400, category: 'serif' }],
  ['TimesNewRomanPS-BoldMT', { flags: 1 }, { family: 'TimesNewRoman', weight: 700, category: 'serif' }],
  ['ABCDEF+CMR10', { flags: 4 }, { family: 'CMR10', category: 'serif', weight: 400 }],
  ['ABCDEF+CMBX12', { flags: 4 }, { family: 'CMBX12', category: 'serif', weight: 700 }],
  ['NotoSansMono-Bold', undefined, { category: 'mono' }],
  ['OpenSans-CondensedBold', undefined, { family: 'Open Sans', weight: 700, width: 'condensed' }],
  ['Foo-Regular', { weight: 600 }, { weight: 400 }],
  ['Foo-Text', { weight: 600 }, { weight: 600 }],
  ['Foo-Light', { flags: 262_144 }, { weight: 700 }],
  ['Book-Antiqua', undefined, { family: 'Book Antiqua', weight: 400 }],
  ['MS-PGothic,Bold', undefined, { family: 'MS PGothic' }],
  ['ABCDEF+Arial-Black', { family: 'ABCDEF+Arial-Black' }, { family: 'Arial-Black', weight: 900 }],
  ['AvantGarde-Book', { family: 'Book' }, { family: 'Avant Garde', weight: 400 }],
  [
    'Foo',
    { italicAngle: -12, flags: 3, family: ' Föö ' },
    { family: 'Föö', style: 'italic', category: 'mono' },
  ],
  ['', undefined, { family: '', weight: 400, category: 'sans', width: 'normal', standard: false }],
])('the name %s with %o tells the style', (name, description, style) => {
  expect(fontStyleOf(name, description)).toMatchObject(style);
});
