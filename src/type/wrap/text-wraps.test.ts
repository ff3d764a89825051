import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createCompound, createGroup, createPath, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { NodePatch, TextNode } from '../../core/document/node';
import { applyMatrix, rotateMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { registerLiveKind } from '../../core/live/live-kinds';
import { dissolve } from '../../editing/operations/grouping';
import { TextEngineHooks } from '../../engines/type/layout/hooks';
import { layoutText } from '../../engines/type/layout/layout';
import { newSymbolFromSelection } from '../../symbols/symbol-operations';
import { storyFrames } from '../stories/story-frames';
import { textWrapsFor } from './text-wraps';

const WRAP = { offset: 0, invert: false };
let doc: Document;

const frame = (id: string, extra: Partial<TextNode> = {}) =>
  createText('word '.repeat(60), 0, 0, { id, kind: 'area', width: 300, height: 200, ...extra });
const text = (id = 'text') => doc.get(id) as TextNode;
const change = (id: string, patch: NodePatch) => doc.transact('Change', () => doc.update(id, patch));
/** The boxes that a text keeps clear of, as `x0-x1`. */
const kept = (id = 'text') =>
  textWrapsFor(doc, text(id))?.list.flatMap(({ polys }) =>
    polys.map(polygon => {
      const xs = polygon.map(({ x }) => Math.round(x));
      return `${Math.min(...xs)}-${Math.max(...xs)}`;
    }),
  ) ?? null;

beforeAll(() => {
  TextEngineHooks.wraps = node => textWrapsFor(doc, node);
  TextEngineHooks.story = node => storyFrames(doc, node);
});
afterAll(() => {
  TextEngineHooks.wraps = TextEngineHooks.story = null;
});
beforeEach(() => {
  doc = drawing(
    rectPath('below', 0, 0, 50, 50, { textWrap: WRAP }),
    frame('text'),
    rectPath('plain', 0, 0, 10, 10),
    rectPath('above', 100, 0, 40, 40, { textWrap: WRAP }),
  );
});

test('text flows around a solid as it is seen, and not around its profile', () => {
  registerLiveKind('testSolid', {
    first: true,
    bounds: 'source',
    drawsEffect: 'testTurned',
    test: ({ effects }) => !!effects?.some(({ type }) => type === 'testTurned'),
    generate: () => ({ items: [rectPath('front', 60, 0, 80, 40)] }),
  });
  change('above', { effects: [{ type: 'testTurned' }] });
  expect(kept()).toEqual(['60-140']);
});

test('text goes on flowing around what was in a group', () => {
  const logo = createGroup([], { id: 'logo', textWrap: WRAP });
  const parts = [
    rectPath('a', 60, 0, 20, 40),
    rectPath('b', 100, 0, 20, 40, { textWrap: { ...WRAP, offset: 9 } }),
  ];
  doc = drawing(frame('text'), [logo, ...parts]);
  expect(kept()).toEqual(['60-80', '100-120']);
  doc.transact('Ungroup', () => dissolve(doc, ['logo']));
  expect(kept()).toEqual(['60-80', '100-120']);
  expect(doc.get('b')!.textWrap).toEqual(WRAP);
});

test('text keeps clear of visible objects above it, wherever they go', () => {
  expect(kept()).toEqual(['100-140']);
  const before = textWrapsFor(doc, text());
  change('above', { fill: null });
  expect(textWrapsFor(doc, text())).toBe(before);
  doc.transact('Arrange', () => doc.move('below', 'layer'));
  expect(kept()).toEqual(['100-140', '0-50']);
  change('above', { hidden: true });
  change('text', { transform: [1, 0, 0, 1, 20, 0] });
  expect(kept()).toEqual(['-20-30']);
  change('below', { anchors: rectPath('', 200, 0, 10, 10).anchors });
  expect(kept()).toEqual(['180-190']);
  change('below', { textWrap: undefined });
  expect(kept()).toBeNull();
  change('plain', { textWrap: WRAP });
  // Beside the frame it pushes nothing away, and may move without the text.
  expect(kept()).toEqual([]);
  change('plain', { anchors: rectPath('', 30, 0, 10, 10).anchors });
  expect(kept()).toEqual(['10-20']);
});

test('lines break as before where a text is shrunk together with what it flows around', () => {
  const places = (scale: number) => {
    doc = drawing(frame('text', { transform: [scale, 0, 0, scale, 0, 0] }), {
      ...createPath(ellipseAnchors(90 * scale, 40 * scale, 120 * scale, 120 * scale), true),
      textWrap: WRAP,
    });
    const [{ polys }] = textWrapsFor(doc, text())!.list;
    return polys[0].map(({ x, y }) => [x.toFixed(3), y.toFixed(3)]);
  };
  expect(places(0.1)).toEqual(places(1));
});

test('text stays inside an object only where its frame meets it', () => {
  doc = drawing(
    frame('text'),
    frame('far', { x: 400 }),
    rectPath('box', 100, 50, 250, 400, { textWrap: { offset: 0, invert: true } }),
  );
  expect([kept(), kept('far')]).toEqual([['100-350'], []]);
  change('far', { x: 340 });
  expect(kept('far')).toEqual(['100-350']);
});

test('a group counts by all that it shows, and never for its own text', () => {
  const member = (id: string, x: number, extra = {}) => rectPath(id, x, 0, 10, 10, extra);
  doc = drawing(frame('text'), [
    createGroup([], { id: 'group', textWrap: WRAP }),
    member('a', 0, { textWrap: WRAP }),
    member('b', 20, { hidden: true }),
    [createCompound([], {}, { id: 'compound' }), member('c', 40), member('d', 60)],
    [createGroup([], { id: 'clipped', clip: true }), member('e', 80), member('f', 100)],
    frame('own', { y: 20 }),
  ]);
  expect(kept()).toEqual(['0-10', '40-50', '60-70', '100-110', '0-300']);
  expect(kept('own')).toBeNull();
  change('d', { anchors: member('', 200).anchors });
  expect(kept()).toContain('200-210');
});

test('what lies on the ground of a figure or in its frame pushes nothing away', () => {
  const triangle = rectPath('triangle', 50, 20, 80, 80).anchors.slice(0, 3);
  doc = drawing(frame('text'), [
    createGroup([], { id: 'figure', textWrap: WRAP }),
    rectPath('dot', 60, 30, 5, 5),
    rectPath('ground', 50, 20, 80, 80),
    rectPath('same', 50, 20, 80, 80),
    rectPath('label', 40, 30, 20, 5),
  ]);
  expect(kept()).toEqual(['50-130', '40-60']);
  for (const id of ['ground', 'same']) change(id, { anchors: triangle });
  expect(kept()).toEqual(['60-65', '50-130', '50-130', '40-60']);
});

test('a turned text keeps others off its own box', () => {
  const turned = createText('turned', 100, 100, {
    id: 'turned',
    textWrap: WRAP,
    transform: rotateMatrix(30),
  });
  doc = drawing(frame('text'), turned);
  const [{ polys }] = textWrapsFor(doc, text())!.list;
  const { x, y, w } = layoutText(turned).bounds;
  const [from, to] = [applyMatrix(turned.transform, x, y), applyMatrix(turned.transform, x + w, y)];
  expect(polys[0].slice(0, 2)).toEqual([from, to]);
});

test('the artwork of a symbol flows around its own objects, and copies as their originals', () => {
  doc.transact('Symbol', () => newSymbolFromSelection(doc, ['text', 'above']));
  expect(kept()).toEqual(['100-140']);
  const instance = doc.children('layer')[0].id;
  for (const link of [
    { id: 'copy', source: 'text' },
    { id: 'text~1', source: instance },
  ]) {
    const [{ polys }] = textWrapsFor(doc, { ...text(), ...link, x: 50, width: 600 })!.list;
    expect(new Set(polys[0].map(({ x }) => x))).toEqual(new Set([250, 330]));
  }
});

test('beside an object a word waits for the next place that holds it, unless the frame has none', () => {
  const lines = () => layoutText(text()).lines.map(({ start, end }) => text().text.slice(start, end).trim());
  change('text', { text: 'incomprehensibilities '.repeat(4), width: 180 });
  change('above', { anchors: rectPath('', 30, 0, 40, 60).anchors });
  expect(lines().every(line => /^(incomprehensibilities ?)+$/.test(line))).toBe(true);
  expect(lines()).toHaveLength(4);
  change('text', { width: 60 });
  expect(lines().join('')).toMatch(/^incomprehensibilities/);
});

test('a frame that text flows around can be threaded with the one below', () => {
  doc = drawing(
    frame('text', { threadNext: 'next' }),
    frame('next', { text: '', x: 100, width: 100, height: 50, textWrap: WRAP, threadPrev: 'text' }),
  );
  const { lines } = layoutText(text());
  expect(lines.filter(({ y }) => y < 50).every(line => line.x < 100 || line.x >= 200)).toBe(true);
  expect(layoutText(text('next')).source).toBe(text());
});
