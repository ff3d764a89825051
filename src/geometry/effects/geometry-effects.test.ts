import { beforeAll, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import { createCompound, createGroup, createImage, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { AppearanceItem, Effect, Node, PathNode } from '../../core/document/node';
import { flattenSubpath, makeAnchor, signedArea } from '../../core/geometry/curves';
import '../../core/live/core-live-kinds';
import { describeEffect, makeEffect, normalizeEffect } from '../../core/live/effect-types';
import { generateLive } from '../../core/live/generate-live';
import { registerLiveKind } from '../../core/live/live-kinds';
import { effectSubpaths } from '../../core/live/path-effects';
import './geometry-effects';

beforeAll(loadEngineFromDisk);

const solid = (color: string) => ({ type: 'solid', color }) as const;
const [red, blue, white, black] = ['#ff0000', '#0000ff', '#ffffff', '#000000'].map(solid);
const effect = (type: string, params = {}) => makeEffect(type, params)!;
const line = (extra: Partial<PathNode> = {}) =>
  createPath(
    [makeAnchor(0, 0), makeAnchor(40, 0)],
    false,
    { fill: null },
    { id: 'line', strokeWidth: 4, ...extra },
  );

/** The outlines of a single node after its effects. */
const outlines = (node: Node) => effectSubpaths(drawing(node), node);
const area = (subpaths: { anchors: PathNode['anchors'] }[]) =>
  Math.abs(
    subpaths.reduce(
      (sum, { anchors }) =>
        sum + signedArea(flattenSubpath(anchors, true, 1e-3).map(({ x, y }) => makeAnchor(x, y))),
      0,
    ),
  );

/** What a group with an effect shows: the fill and the area of every part. */
function shown(effects: Effect[], ...nodes: PathNode[]): [unknown, number][] {
  const doc: Document = drawing([createGroup([], { id: 'group', effects }), ...nodes]);
  const { items, vdoc } = generateLive(doc, doc.get('group'));
  return items
    .flatMap(item => item.children!.flatMap(id => vdoc.get(id) ?? []))
    .map(node => {
      const paths =
        node.type === 'compound' ? node.children.map(id => vdoc.get(id) as PathNode) : [node as PathNode];
      const { fill } = node;
      return [fill?.type === 'solid' ? fill.color : fill, +area(paths).toFixed(2)];
    });
}

const square = (id: string, x: number, fill: PathNode['fill']) => rectPath(id, x, 0, 10, 10, { fill });

describe('on paths', () => {
  test('Offset Path grows closed outlines and makes bands of open ones', () => {
    const grown = outlines(rectPath('a', 0, 0, 20, 20, { effects: [effect('offsetPath', { offset: 5 })] }));
    expect(grown.map(({ anchors }) => anchors.length)).toEqual([4]);
    expect(area(grown)).toBeCloseTo(900);
    const band = outlines(line({ effects: [effect('offsetPath', { offset: 5 })] }));
    expect(area(band)).toBeCloseTo(400);
    const kept = line({ effects: [effect('offsetPath', { offset: -5 })] });
    expect(outlines(kept)).toEqual([{ anchors: kept.anchors, closed: false }]);
  });

  test('Outline Stroke looks like the stroke, as areas', () => {
    const outlineStroke = [effect('outlineStroke')];
    const dashes = outlines(line({ dash: [10, 10], effects: outlineStroke }));
    expect(dashes.map(({ closed, paint }) => [closed, paint])).toEqual(
      [0, 1].map(() => [true, { fill: 'stroke', stroke: null }]),
    );
    expect(area(dashes)).toBeCloseTo(80);
    const filled = rectPath('a', 0, 0, 20, 20, { stroke: black, strokeWidth: 4, effects: outlineStroke });
    expect(outlines(filled).map(({ paint }) => paint?.fill)).toEqual([undefined, 'stroke', 'stroke']);
    const bare = rectPath('b', 0, 0, 20, 20, { effects: outlineStroke });
    expect(outlines(bare)).toEqual([{ anchors: bare.anchors, closed: true }]);
  });

  test('Pathfinder combines the parts of a compound path', () => {
    const parts = [square('a', 0, red), square('b', 5, red)];
    const compound = createCompound([], {}, { id: 'both', effects: [effect('pathfinder')] });
    const doc = drawing([compound, ...parts]);
    const united = effectSubpaths(doc, doc.get('both')!);
    expect(united.map(({ anchors }) => anchors.length)).toEqual([4]);
    const alone = rectPath('a', 0, 0, 10, 10, { effects: [effect('pathfinder')] });
    expect(outlines(alone)).toEqual([{ anchors: alone.anchors, closed: true }]);
  });

  test('stored parameters are made sound', () => {
    expect(normalizeEffect({ type: 'offsetPath', offset: 20_000, joins: 'square' })).toEqual({
      type: 'offsetPath',
      offset: 10_000,
      joins: 'miter',
      miterLimit: 4,
    });
    expect(describeEffect(effect('pathfinder', { kind: 'minusFront' }))).toBe('Pathfinder: Subtract');
    expect(describeEffect(effect('softMix', { rate: 0.25 }))).toBe('Pathfinder: Soft Mix 25%');
  });
});

describe('on groups', () => {
  const [a, b] = [square('a', 0, red), square('b', 5, blue)];

  test('Pathfinder shows what the shapes make of each other', () => {
    const kinds: [string, [unknown, number][]][] = [
      ['unite', [['#0000ff', 150]]],
      ['minusFront', [['#ff0000', 50]]],
      ['intersect', [['#0000ff', 50]]],
      [
        'trim',
        [
          ['#ff0000', 50],
          ['#0000ff', 100],
        ],
      ],
      [
        'divide',
        [
          ['#ff0000', 50],
          ['#0000ff', 50],
          ['#0000ff', 50],
        ],
      ],
    ];
    for (const [kind, expected] of kinds)
      expect([kind, shown([effect('pathfinder', { kind })], a, b)]).toEqual([kind, expected]);
    const apart = square('c', 50, red);
    expect(shown([effect('pathfinder', { kind: 'intersect' })], a, apart)).toEqual([]);
    expect(shown([effect('pathfinder', { kind: 'trim' })], a)).toEqual([['#ff0000', 100]]);
  });

  test('Pathfinder in a stroke of the group draws it around all shapes together', () => {
    const effects = [effect('pathfinder')];
    const stroke: AppearanceItem = { type: 'stroke', stroke: black, strokeWidth: 2, effects };
    const group = createGroup([], { id: 'group', appearance: [{ type: 'contents' }, stroke] });
    const doc = drawing([group, a, b]);
    const stack = generateLive(doc, doc.get('group'));
    const { items, vdoc } = generateLive(stack.vdoc, stack.items[2]);
    const [around, ...none] = items[0].children!.flatMap(id => vdoc.get(id) ?? []);
    expect(none).toEqual([]);
    expect([around.stroke, area([around as PathNode])]).toEqual([black, 150]);
  });

  test('a stroke made an area unites like one', () => {
    const stroked = line({ stroke: red, effects: [effect('outlineStroke')] });
    const united = [['#ff0000', 100 + 140]];
    expect(shown([effect('pathfinder')], square('a', 0, red), stroked)).toEqual(united);
    const effects = [effect('outlineStroke'), effect('pathfinder')];
    expect(shown(effects, square('a', 0, red), line({ stroke: red }))).toEqual(united);
  });

  test('mixes color the overlaps', () => {
    const overlap = (type: string, params?: object, top = b) =>
      shown([effect(type, params)], a, top).map(([fill]) => fill);
    expect(overlap('hardMix')).toContain('#000000');
    expect(overlap('softMix')).toContain('#800080');
    const lens = [makeAnchor(2, 5, 2, 9, 2, 1), makeAnchor(8, 5, 8, 1, 8, 9)];
    expect(overlap('hardMix', {}, { ...b, anchors: lens })).toEqual(['#ff0000', '#000000']);
    expect(new Set(overlap('softMix', { rate: 0 }))).toEqual(new Set(['#ff0000', '#0000ff']));
    const gradient = { type: 'linear', stops: [], angle: 0 } as unknown as PathNode['fill'];
    const inPlace = expect.objectContaining({ type: 'linear', x1: 5, x2: 15 });
    expect(overlap('hardMix', {}, square('b', 5, gradient))).toEqual(['#ff0000', inPlace, inPlace]);
  });

  test('Trap lays a strip of the lighter color over the darker one', () => {
    const squares = [square('a', 0, white), square('b', 10, black)];
    const strip = (params?: object) => shown([effect('trap', params)], ...squares)[2];
    expect(strip()).toEqual(['#ffffff', 2.5]);
    expect(strip({ reverse: true, thickness: 1 })).toEqual(['#999999', 10]);
    expect(shown([effect('trap')], square('a', 0, red), square('b', 10, red))).toHaveLength(2);
  });

  test('pictures, shadows and what is clipped stay', () => {
    const shadow: Effect = { type: 'dropShadow' };
    const photo = createImage('', 5, 5, undefined, { id: 'photo' });
    const clip = createGroup([], { id: 'clip', clip: true });
    const build = (type: string, params?: object) => {
      const doc = drawing([
        createGroup([], { id: 'group', effects: [effect(type, params)] }),
        photo,
        { ...a, effects: [shadow] },
        b,
      ]);
      doc.transact('Clip', () => {
        doc.insert(clip, 'group');
        for (const id of ['c', 'd', 'cut']) doc.insert(square(id, 50, red), 'clip');
      });
      const { items, vdoc } = generateLive(doc, doc.get('group'));
      return items[0].children!.map(id => vdoc.get(id)!);
    };
    const [first, shaded, , , masked] = build('pathfinder', { kind: 'divide' });
    expect([first.id, shaded.type, shaded.effects]).toEqual(['photo', 'group', [shadow]]);
    expect(masked).toMatchObject({ type: 'group', clip: true });
    expect(
      build('trap')
        .slice(0, 3)
        .map(({ id }) => id),
    ).toEqual(['photo', 'a', 'b']);
  });

  test('what a live group generates is bent', () => {
    registerLiveKind('copied', { generate: (_, node) => ({ items: node.children! }) });
    const doc = drawing([
      createGroup([], { id: 'group', live: { kind: 'copied' }, effects: [effect('pathfinder')] }),
      a,
      b,
    ]);
    const { items } = generateLive(doc, doc.get('group'));
    expect(items.map(item => area([item as PathNode]))).toEqual([150]);
  });
});
