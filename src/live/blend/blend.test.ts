import { beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { createGroup, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node, PathNode } from '../../core/document/node';
import type { ColorFields, GradientPaint, SolidPaint } from '../../core/document/paint-types';
import { leadingPaths } from '../../core/document/painted-members';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeAnchor } from '../../core/geometry/curves';
import { expandLiveNode } from '../../core/live/expand-live';
import { generateLive } from '../../core/live/generate-live';
import { registerLiveKind } from '../../core/live/live-kinds';
import { dissolve } from '../../editing/operations/grouping';
import {
  expandBlendGroup,
  makeBlendGroup,
  repaintSpines,
  replaceSpine,
  reverseBlendStack,
  reverseSpine,
} from './blend-operations';
import { applyEasing, type BlendOptions } from './blend-options';
import { blendStepCount, generateBlend } from './blend-steps';
import { blendMixColors, interpolatePaint } from './mix-style';

registerLiveKind('blend', {
  test: node => node.type === 'group' && !!node.blend,
  generate: generateBlend,
  release: repaintSpines,
});

const solid = (color: string) => ({ type: 'solid' as const, color });
const square = (id: string, x: number, color: string, extra: Partial<PathNode> = {}) =>
  rectPath(id, x, 0, 10, 10, { fill: solid(color), ...extra });
const line = (id: string) =>
  createPath([makeAnchor(0, 50), makeAnchor(200, 50)], false, { strokeWidth: 3 }, { id });

let doc: Document;
const blendOf = (options: Partial<BlendOptions>, ...nodes: Node[]) =>
  (doc = drawing([createGroup([], { id: 'blend', blend: options }), ...nodes]));
const change = <T>(edit: () => T) => doc.transact('Edit', edit);
const shown = () => generateLive(doc, doc.get('blend')).items;
const centers = (nodes: readonly Node[]) =>
  nodes.map(node => {
    const { x, w } = geometricBounds(doc, node)!;
    return Math.round((x + w / 2) * 100) / 100;
  });

describe('how many steps', () => {
  const black = square('a', 0, '#000000');
  test.each<[string, Partial<BlendOptions>, Node, number]>([
    ['one for each shade', {}, square('b', 0, '#ffffff'), 255],
    ['by the way where colors are equal', {}, square('b', 100, '#000000'), 50],
    ['however far they move', {}, square('b', 100, '#040404'), 4],
    ['at least one', {}, square('b', 0, '#000000'), 1],
    ['as given', { spacing: 'steps', steps: 2.6 }, square('b', 0, '#ffffff'), 3],
    ['by distance', { spacing: 'distance', distance: 20 }, square('b', 100, '#ffffff'), 4],
    ['by the least distance', { spacing: 'distance', distance: 0 }, square('b', 1, '#ffffff'), 99],
  ])('%s', (_, options, other, count) => {
    expect(blendStepCount(drawing(black, other), options, black, other)).toBe(count);
  });
});

describe('steps', () => {
  test('lie between their objects in place, color and stacking; hidden ones take no part', () => {
    const hidden = square('h', 500, '#00ff00', { hidden: true });
    blendOf({ spacing: 'steps', steps: 1 }, square('a', 0, '#000000'), hidden, square('b', 100, '#fefefe'));
    const items = shown();
    expect(items.map(({ id }) => id.replace(/~.*/, '~'))).toEqual(['a', 'blend~', 'h', 'b']);
    expect(items[1]).toMatchObject({ fill: solid('#7f7f7f'), parent: 'blend' });
    expect(centers([items[1]])).toEqual([55]);
  });

  test('mix stacks of the same fills and strokes; other stacks and brushes change places half-way', () => {
    const stack = (color: string, strokeWidth: number): Partial<PathNode> => ({
      appearance: [
        { type: 'fill', base: true },
        { type: 'stroke', stroke: solid(color), strokeWidth },
      ],
    });
    const steps = { spacing: 'steps', steps: 3 } as const;
    blendOf(
      steps,
      square('a', 0, '#000000', stack('#000000', 2)),
      square('b', 9, '#000000', stack('#fefefe', 4)),
    );
    expect(shown()[2].appearance).toEqual([
      { type: 'fill', base: true },
      { type: 'stroke', stroke: solid('#7f7f7f'), strokeWidth: 3 },
    ]);
    const brushed = { ...stack('#000000', 2), brush: { id: 'ink' } };
    blendOf(steps, square('a', 0, '#000000', brushed), square('b', 9, '#000000'));
    const [, near, , far] = shown();
    expect(near).toMatchObject(brushed);
    expect([far.appearance, far.brush]).toEqual([undefined, undefined]);
  });

  test('bunch as they are eased, with colors that may stay even', () => {
    blendOf(
      { spacing: 'steps', steps: 1, easing: 'in', easeAmount: 1, easeColor: false },
      square('a', 0, '#000000'),
      square('b', 160, '#fefefe'),
    );
    const [, step] = shown();
    expect(centers([step])).toEqual([15]);
    expect(step.fill).toEqual(solid('#7f7f7f'));
    for (const easing of ['linear', 'in', 'out', 'inOut'] as const)
      expect([0, 1].map(t => applyEasing(t, easing, 0.7))).toEqual([0, 1]);
  });

  test('groups are joined member by member, all else by copies of the nearer object', () => {
    const group = (id: string, x: number) =>
      [createGroup([], { id }), square(`${id}1`, x, '#000000'), square(`${id}2`, x + 20, '#000000')] as const;
    doc = drawing([
      createGroup([], { id: 'blend', blend: { spacing: 'steps', steps: 2 } }),
      [...group('g', 0)],
      [...group('k', 90)],
      rectPath('wide', 180, 0, 60, 20),
    ]);
    const { items, vdoc } = generateLive(doc, doc.get('blend'));
    const boxes = items.map(item => geometricBounds(vdoc, item)!);
    expect(boxes.map(({ x, w }) => [x, w].map(Math.round))).toEqual([
      [0, 30],
      [30, 30],
      [60, 30],
      [90, 30],
      [120, 40],
      [150, 50],
      [180, 60],
    ]);
    expect(items.map(({ type }) => type)).toEqual([...new Array(5).fill('group'), 'path', 'path']);
  });
});

test('a gradient that only one object has lies on each step as on that object', () => {
  const stops = ['#ff0000', '#0000ff'].map((color, offset) => ({ offset, color }));
  const fill = { type: 'linear' as const, angle: 0, stops, x1: 0, y1: 5, x2: 10, y2: 5 };
  blendOf({ spacing: 'steps', steps: 3 }, square('a', 0, '', { fill }), square('b', 100, '#ffffff'));
  expect(shown()[1]).toMatchObject({ fill: { x1: 25, x2: 35, y1: 5 } });
});

test('so do gradients that are too unlike to be mixed', () => {
  const stops = ['#ff0000', '#0000ff'].map((color, offset) => ({ offset, color }));
  const [linear, radial] = (['linear', 'radial'] as const).map(type => ({ type, angle: 0, stops }));
  blendOf(
    { spacing: 'steps', steps: 3 },
    square('a', 0, '', { fill: linear }),
    square('b', 100, '', { fill: radial }),
  );
  expect(shown()[1]).toMatchObject({ fill: { type: 'linear', x1: 25, x2: 35 } });
});

test('colors take the short or the long way round the hue wheel; paints without anything between them switch', () => {
  expect(blendMixColors('#ff0000', '#00ff00', 0.5, 'hue')).toBe('#ffff00');
  expect(blendMixColors('#ff0000', '#00ff00', 0.5, 'hueLong')).toBe('#0000ff');
  expect(blendMixColors('#808080', '#00ff00', 0.5, 'hue')).toBe('#60c060');
  const gradient = { type: 'linear' as const, angle: 0, stops: [] };
  expect(interpolatePaint(solid('#ff0000'), gradient, 0.4)).toEqual(solid('#ff0000'));
  expect(interpolatePaint(solid('#ff0000'), gradient, 0.5)).toBe(gradient);
  expect(interpolatePaint(null, solid('#ff0000'), 0.25)).toEqual({ ...solid('#ff0000'), opacity: 0.25 });
});

test.each([
  // One ink in two tints, and on its way to the paper.
  [{ swatchId: 'ink' }, { swatchId: 'ink', tint: 0.2, color: '#ffcccc' }, { swatchId: 'ink', tint: 0.6 }],
  [{ swatchId: 'ink' }, { color: '#ffffff' }, { swatchId: 'ink', tint: 0.5, color: '#ff8080' }],
  [{ swatchId: 'ink' }, { swatchId: 'other' }, { color: '#ff0000' }],
  // Black alone stays alone.
  [
    { color: '#000000', cmyk: { c: 0, m: 0, y: 0, k: 100 } },
    { color: '#cccccc', cmyk: { c: 0, m: 0, y: 0, k: 20 } },
    { mode: 'cmyk', cmyk: { c: 0, m: 0, y: 0, k: 60 } },
  ],
] as const)('steps between %o and %o are printed with the same inks', (a, b, between) => {
  const [from, to] = [a, b].map(side => ({ ...solid('#ff0000'), ...side }) as SolidPaint);
  const mixed = interpolatePaint(from, to, 0.5);
  expect(mixed).toMatchObject(between);
  expect('swatchId' in mixed!).toBe('swatchId' in between);
  const gradient = (color: ColorFields): GradientPaint => ({
    type: 'linear',
    angle: 0,
    stops: [{ ...color, offset: 0 }],
  });
  expect(interpolatePaint(gradient(from), gradient(to), 0.5)).toMatchObject({ stops: [between] });
});

describe('changing a blend', () => {
  beforeEach(() => {
    doc = drawing(square('a', 0, '#000000'), line('path'), square('b', 100, '#ffffff'));
    const editor = new Editor(doc, new Preferences(null));
    const id = change(() => makeBlendGroup(editor, ['b', 'a'], { spacing: 'steps', steps: 1 }));
    change(() => {
      const made = doc.get(id)!;
      doc.insert(createGroup([], { id: 'blend', blend: (made as { blend: object }).blend }), 'layer');
      doc.moveAll(['a', 'b'], 'blend');
      doc.remove(id);
    });
  });

  test('objects and steps follow a spine, which comes back as it was painted', () => {
    expect(change(() => replaceSpine(doc, 'blend', 'path'))).toBe(true);
    expect(doc.get('path')).toMatchObject({ stroke: null, fill: null, parent: 'blend' });
    expect(centers(shown().slice(1))).toEqual([0, 100, 200]);
    change(() => reverseSpine(doc, 'blend'));
    expect(centers(shown().slice(1))).toEqual([200, 100, 0]);
    change(() => reverseSpine(doc, 'blend'));
    expect(centers(shown().slice(1))).toEqual([0, 100, 200]);
    expect(change(() => dissolve(doc, ['blend']))).toEqual(['path', 'a', 'b']);
    expect(doc.get('path')).toMatchObject({ strokeWidth: 3, stroke: solid('#000000'), parent: 'layer' });
    expect(doc.get('path')).not.toHaveProperty('blendSpine', true);
  });

  test('without a spine the ends change places; the stack turns round by itself', () => {
    change(() => reverseSpine(doc, 'blend'));
    expect(centers(shown())).toEqual([105, 55, 5]);
    change(() => reverseBlendStack(doc, 'blend'));
    expect(doc.get('blend')!.children).toEqual(['b', 'a']);
  });

  test('expanded it is a group of objects and steps that looks the same', () => {
    change(() => {
      replaceSpine(doc, 'blend', 'path');
      doc.update('blend', { opacity: 0.5, name: 'Bars' });
    });
    const before = centers(shown().slice(1));
    change(() => doc.update('blend', { effects: [{ type: 'roundCorners', radius: 2 }] }));
    change(() => expandBlendGroup(doc, 'blend'));
    const effects = [{ type: 'roundCorners' }];
    expect(doc.get('blend')).toMatchObject({ opacity: 0.5, name: 'Bars', blend: undefined, effects });
    expect(centers(doc.children('blend'))).toEqual(before);
    expect(doc.children('blend').map(({ id }) => id.includes('~'))).toEqual([false, false, false]);
    expect(doc.has('path')).toBe(false);
  });
});

test('what shows the objects of a blend lacks its spine once it is expanded', () => {
  const leads = (node: Node) => node.type === 'path' && !!node.blendSpine;
  leadingPaths.add(leads);
  registerLiveKind('shown', {
    test: node => node.name === 'shown',
    generate: () => ({ items: [createGroup(['a', 'path'], { id: 'plain' })] }),
  });
  const spine = { ...line('path'), blendSpine: true as const };
  doc = drawing([createGroup([], { id: 'n', name: 'shown' }), square('a', 0, '#000000'), spine]);
  const [plain] = change(() => doc.children(expandLiveNode(doc, 'n')!.id));
  expect(plain.children).toHaveLength(1);
  leadingPaths.delete(leads);
});
