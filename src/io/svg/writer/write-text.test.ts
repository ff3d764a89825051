import { expect, it } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { wrap } from '../../../base/plug';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { CharAttrs } from '../../../core/document/text-types';
import { ellipseAnchors } from '../../../core/geometry/shapes';
import type { Matrix } from '../../../core/geometry/types';
import { TextEngineHooks } from '../../../engines/type/layout/hooks';
import { fontFamilyValue } from './font-attributes';
import { svgDocument } from './svg-document';

const red = { type: 'solid', color: '#ff0000' } as const;
const rect = { x: 0, y: 0, w: 300, h: 100 };

/** The markup of one text, without what all texts have. */
function written(text: string, extra: Partial<TextNode> = {}, char: Partial<CharAttrs> = {}): string {
  const node = createText(text, 10, 50, { char: { ...CHAR_DEFAULTS, ...char }, ...extra });
  const svg = svgDocument(drawing(node), { rect, writeIds: false });
  return /<g>\n {4}([\s\S]*)\n {2}<\/g>/
    .exec(svg)![1]
    .replace(/\n\s*/g, '')
    .replaceAll(' font-family="Inter, sans-serif" font-size="12"', '')
    .replaceAll(' fill="#000000"', '')
    .replace(/ (textLength|lengthAdjust|data-text)="[^"]*"/g, '');
}

it('writes a text as simply as its layout allows', () => {
  expect(written('Salt & Pepper')).toBe('<text xml:lang="en-US" x="10" y="50">Salt &amp; Pepper</text>');
  expect(written('One\nTwo', {}, { language: 'none' })).toMatch(
    /^<text><tspan x="10" y="50">One<\/tspan> <tspan x="10" y="64.4">Two<\/tspan><\/text>$/,
  );
  expect(written('  a', {}, { language: 'fr-FR' })).toBe(
    '<text xml:lang="fr-FR" x="10" y="50" xml:space="preserve">  a</text>',
  );
});

it('has a centered line around its place, in whatever font it is shown', () => {
  const para = { ...PARA_DEFAULTS, align: 'center' } as const;
  expect(written('Label', { para })).toContain('<text xml:lang="en-US" text-anchor="middle" x="10" y="50">');
  expect(written('Two\nlines', { para })).not.toContain('text-anchor');
});

it('leaves it to a font that nobody has here where its letters stand', () => {
  const missing = { fontFamily: 'Missing' };
  const runs = [{ len: 2 }, { len: 3, tracking: -70 }, { len: 2, kerning: 50 }];
  expect(written('AVAVAVA', { runs }, missing)).toMatch(
    /><tspan x="10" y="50">AV<\/tspan><tspan letter-spacing="-0.84">AVA<\/tspan><tspan x="[\d.]+" y="50">V<\/tspan>/,
  );
  const bold = [{ len: 4 }, { len: 3, fontWeight: 700 }];
  expect(written('One two', { runs: bold }, missing)).toMatch(
    / xml:space="preserve">One <\/tspan><tspan font-[^>]*>two</,
  );
  expect(
    svgDocument(drawing(createText('AVA', 10, 50, { char: { ...CHAR_DEFAULTS, ...missing } })), { rect }),
  ).not.toContain('textLength');
  // What is wider stands in an element of its own, and what follows behind it.
  const wide = [{ len: 2 }, { len: 2, horizontalScale: 150 }, { len: 2 }];
  expect(written('ABCDEF', { runs: wide }, missing)).toMatch(/<tspan x="[\d.]+" y="50">EF</);
  const para = { ...PARA_DEFAULTS, align: 'center' } as const;
  expect(written('Two\nlines', { para }, missing)).toMatch(
    /text-anchor="middle".*><tspan x="10" y="50">Two<\/tspan><tspan x="10" y="64.4">lines<\/tspan>/,
  );
});

it('has list markers where they are read', () => {
  const list = { para: { ...PARA_DEFAULTS, list: { kind: 'number' } } } as const;
  const text = written('One\nTwo', list).replace(/<[^>]*>/g, '');
  expect(text).toBe('1. One 2. Two');
});

it('says of each run what only it has', () => {
  const runs = [{ len: 1 }, { len: 1, fill: red, language: 'de-DE' }, { len: 1, baselineShift: 3 }];
  expect(written('abc', { runs })).toMatch(
    new RegExp(
      '^<text xml:lang="en-US"><tspan x="10" y="50">a</tspan>' +
        '<tspan x="[\\d.]+" y="50" fill="#ff0000" xml:lang="de-DE">b</tspan>' +
        '<tspan x="[\\d.]+" y="50" dy="-3">c</tspan></text>$',
    ),
  );
});

it('stands where it does for programs that draw white space of the markup, or leave out spaces', () => {
  const spoken = { title: 'Sign', desc: 'At the door' };
  const svg = svgDocument(drawing(createText('Open', 10, 50, { spoken })), { rect });
  expect(svg).toContain('><title>Sign</title><desc>At the door</desc>Open</text>');
  expect(written('One two', { runs: [{ len: 3 }, { len: 4, fill: red }] })).toMatch(
    /<tspan [^>]* xml:space="preserve"> two<\/tspan>/,
  );
  const bold = written('fit\nfor all', { runs: [{ len: 3, fontWeight: 700 }, { len: 8 }] });
  expect(bold).toMatch(/>fit<\/tspan><tspan[^>]* font-weight="700"> <\/tspan><tspan/);
});

it('takes the forms for columns of turned brackets from the font', () => {
  const verticalGlyph = () => 7;
  const restore = wrap(TextEngineHooks, 'verticalGlyph', () => verticalGlyph);
  const bracket = written('「', { vertical: true }, { rotation: 90 });
  restore();
  expect(bracket).toMatch(/<text transform="matrix\(0 -1 1 0 [^>]* writing-mode="tb">「</);
});

it('leaves the order of letters from right to left to the reader, and marks what does not tell it', () => {
  const [turn, end, mark] = ['\u2067', '\u2069', '\u200f'];
  const shown = (text: string) => written(text).replace(/^<[^>]*>|<[^>]*>$/g, '');
  expect(shown('שלום (ab) 12')).toBe(`${turn}שלום (ab) 12${end}`);
  expect(['שלום', 'שלום (של) 12', 'ab שלום cd'].map(shown)).toEqual(['שלום', 'שלום (של) 12', 'ab שלום cd']);
  expect(shown('שלום!')).toBe(`שלום!${mark}`);
  const runs = [{ len: 3 }, { len: 1, fill: red }, { len: 6 }];
  expect(written('ab של cd', { runs }).replace(/ fill="[^"]*"/g, '')).toBe(
    '<text xml:lang="en-US"><tspan x="10" y="50">ab</tspan> <tspan x="33.04" y="50">ש</tspan>' +
      '<tspan x="26.44" y="50">ל</tspan> <tspan x="42.88" y="50">cd</tspan></text>',
  );
});

it('spaces out joined scripts word by word, and their digits one by one', () => {
  const spaced = written('مرحبا بك 34', {}, { tracking: 100, fontFamily: 'DejaVu Sans' });
  expect(Array.from(spaced.matchAll(/<tspan[^>]*>([^<]*)</g), ([, text]) => text.trim())).toEqual([
    'مرحبا',
    'بك',
    '3',
    '4',
  ]);
  const runs = [{ len: 9 }, { len: 2, tracking: 100 }];
  expect(written('مرحبا بك 34', { runs }, { fontFamily: 'DejaVu Sans' })).toMatch(/>3<.*>4</);
  // Its underline goes on between them.
  const lined = written('مرحبا بك 34', {}, { tracking: 100, fontFamily: 'DejaVu Sans', underline: true });
  expect(lined.match(/<rect/g)).toHaveLength(1);
});

it('turns brackets around on paths from the right, and leaves joined letters together', () => {
  const onPath = written('(של)', { kind: 'path', pathAnchors: ellipseAnchors(0, 0, 90, 90).slice(0, 3) });
  expect(onPath.match(/\u200f.(?=\u200f)/g)).toEqual(['\u200f(', '\u200f)']);
  expect(written('مرحبا بك', {}, { tracking: 100 })).toMatch(/(?<!letter-spacing.*) word-spacing="1.2"/);
});

it('has one element for lines that are scaled or lean alike', () => {
  const space = 'transform="matrix(0.8 0 0 1 10 50)"';
  expect(written('ab', {}, { horizontalScale: 80, tracking: 100 })).toBe(
    `<g xml:lang="en-US"><text ${space} letter-spacing="1.5">ab</text></g>`,
  );
  expect(written('a\nb', {}, { horizontalScale: 80 })).toBe(
    `<g xml:lang="en-US"><text ${space}><tspan x="0" y="0">a</tspan> <tspan x="0" y="14.4">b</tspan></text></g>`,
  );
  // Programs make up italics of their own for a family without any.
  const italic = written('a', {}, { fontFamily: 'Pacifico', fontStyle: 'italic' });
  expect(italic).toMatch(/<text transform="matrix\(1 0 -0.21 1 10 50\)"(?!.*font-style)/);
  const column = written('日本', { vertical: true }, { fontFamily: 'Pacifico', fontStyle: 'italic' });
  expect(column).toMatch(
    /^<g [^>]*><text transform="matrix\(1 0 -0.21 1 [^>]*(><tspan [^>]*>[日本]<\/tspan){2}><\/text><\/g>$/,
  );
});

it('draws lines under and through words as shapes, since every program has them elsewhere', () => {
  const underlined = { underline: true, underlineStyle: { weight: 2, offset: 3, color: red } };
  expect(written('a', {}, underlined)).toMatch(
    /^<g xml:lang="en-US"><text x="10" y="50">a<\/text><rect x="10" y="53" width="[\d.]+" height="2" fill="#ff0000"\/><\/g>$/,
  );
  expect(written('a b', {}, { underline: true, strike: true }).match(/<rect/g)).toHaveLength(2);
  // Lines to write on are tabs without any letter.
  expect(written('Name\t', {}, { underline: true })).toMatch(
    /^<g[^>]*><text[^>]*>Name<\/text><rect [^>]*><\/g>$/,
  );
  const pathAnchors = ellipseAnchors(0, 0, 90, 90).slice(0, 3);
  const upright = { kind: 'path', pathAnchors, pathOptions: { effect: 'stair' } } as const;
  expect(written('ab', upright, { underline: true }).match(/<rect/g)).toHaveLength(2);
});

it('switches font features on by classes that texts share', () => {
  const features = (ordinals: boolean, id: string) =>
    createText('2nd', 10, 50, { id, char: { ...CHAR_DEFAULTS, ordinals, ligatures: ordinals } });
  const doc = drawing(features(true, 'a'), features(true, 'b'), features(false, 'c'));
  const svg = svgDocument(doc, { rect, idPrefix: 'p1-' });
  expect(Array.from(svg.matchAll(/ class="([^"]*)"/g), ([, name]) => name)).toEqual([
    'p1-tq-ff1',
    'p1-tq-ff1',
    'p1-tq-ff2',
  ]);
  expect(svg).toContain('<style>.p1-tq-ff2{font-feature-settings:&quot;liga&quot; 0}</style>');
});

it('writes fractions with the slash by which every program makes them', () => {
  const recipe = (glyph: number) => {
    const restore = wrap(TextEngineHooks, 'shape', () => (_style, text, _start, _end, chars) => {
      chars.glyph = new Int32Array(text.length).fill(glyph);
      return true;
    });
    const markup = written('1/2 or 2', {}, { fractions: true });
    restore();
    return markup;
  };
  expect(recipe(7).match(/>[^< ]+</g)).toEqual(['>1\u20442<', '>or<', '>2<']);
  expect(recipe(7)).not.toContain('class');
  // Fonts without fractions leave them as they are.
  expect(recipe(-1)).not.toContain('\u2044');
});

it('names a font that can stand in', () => {
  const families = ['Times New Roman', 'Lora', 'Helvetica', 'Fira Mono', 'serif', "Bob's", ''];
  expect(families.map(fontFamilyValue)).toEqual([
    "'Times New Roman', serif",
    'Lora, serif',
    'Helvetica, sans-serif',
    "'Fira Mono', monospace",
    'serif',
    "'Bobs', sans-serif",
    'sans-serif',
  ]);
  // No program is to thicken the letters of a family without a bold face.
  expect(written('A', {}, { fontFamily: 'Pacifico', fontWeight: 700 })).not.toContain('font-weight');
});

it('writes a text as it stands when it has no outlines', () => {
  const doc = drawing(createText('Hi', 10, 50));
  const outlines = new Map();
  expect(svgDocument(doc, { rect, textMode: 'outlines', outlines })).toContain('>Hi</text>');
});

it('scales the stroke and the dashes of outlines with their text, once', () => {
  const text = createText('I', 0, 0, { transform: [3, 0, 0, 3, 0, 0], dash: [2, 1], stroke: red });
  const subpaths = [{ anchors: ellipseAnchors(0, 0, 20, 20), closed: true }];
  const outlines = new Map([[text.id, [{ subpaths, fill: null, stroke: red, strokeWidth: 3 }]]]);
  const svg = svgDocument(drawing(text), { rect, textMode: 'outlines', outlines, cull: false });
  expect(svg).toMatch(/stroke-width="3" .*stroke-dasharray="6 3"/);
  const [item] = outlines.get(text.id)!;
  const wide = new Map([[text.id, [{ ...item, stretch: [2, 0, 0, 1, 0, 0] as Matrix }]]]);
  expect(svgDocument(drawing(text), { rect, textMode: 'outlines', outlines: wide, cull: false })).toMatch(
    /<path d="[^"]*" transform="matrix\(2 0 0 1 0 0\)"/,
  );
});
