/*
 * Checks the stack of fills, strokes and contents from stored data to drawn artwork. The first
 * tests call functions that complete or shorten a stack. The middle ones build a small drawing,
 * generate the artwork of one node and compare the resulting items in drawing order. Layers take a
 * separate route through `appearanceExpansion`, because the live kind rejects them. The last tests
 * change the document itself, by transforming the node or by expanding it into plain objects, and
 * read the stored records back.
 */
import { describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import type { Paint } from '../document/paint-types';
import type { TextRun } from '../document/text-types';
import './core-live-kinds';
import { geometricBounds } from '../bounds/node-bounds';
import { transformNodes } from '../bounds/transform-nodes';
import { effectiveAppearance, hasAppearanceStroke, normalizeAppearance } from '../document/appearance';
import { createGroup, createImage, createLayer, createText } from '../document/create-node';
import type { Document } from '../document/document';
import type { AppearanceItem, Node, TextNode } from '../document/node';
import { rotateMatrix, scaleMatrix } from '../geometry/matrix';
import { appearanceExpansion } from './appearance-kind';
import { expandLiveNode } from './expand-live';
import { generateLive } from './generate-live';
import { liveGeneratorOf, registerLiveKind } from './live-kinds';

const solid = (color: string) => ({ type: 'solid', color }) as const;
/**
 * `map` also passes the index, which `solid` ignores.
 */
const [red, blue, black] = ['#ff0000', '#0000ff', '#000000'].map(solid);
const fill = (paint: Paint = red, extra: Partial<AppearanceItem> = {}): AppearanceItem => ({
  type: 'fill',
  fill: paint,
  ...extra,
});
/**
 * Without a width, the key is left out instead of being set to undefined. The transform test
 * depends on this when it checks that no `strokeWidth` appears.
 */
const stroke = (strokeWidth?: number, extra: Partial<AppearanceItem> = {}): AppearanceItem => ({
  type: 'stroke',
  stroke: blue,
  ...(strokeWidth === undefined ? {} : { strokeWidth }),
  ...extra,
});

/** Returns the generated artwork of the node `n`, and a function for the children of its nodes. */
function artwork(doc: Document) {
  // The id is fixed, so a test that uses this helper has to give its subject the id `n`.
  const { items, vdoc } = generateLive(doc, doc.get('n'));
  // Children are looked up in the generated document, since copies made for the artwork have ids
  // that `doc` doesn't hold.
  return { items, get: (node: Node) => (node.children ?? []).map(id => vdoc.get(id)!) };
}

describe('a stack', () => {
  it('always holds the own paints of a path and the contents of everything else', () => {
    const types = (node: Node) =>
      effectiveAppearance(node).map(item => (item.base ? `own ${item.type}` : item.type));
    const path = rectPath('a', 0, 0, 1, 1);
    // The stored stack has no own items, yet both are filled in: the fill at the bottom, the
    // stroke above the added fill. The `contents` item is dropped, as a path is made of its own
    // paints instead.
    expect(types({ ...path, appearance: [stroke(), fill(), { type: 'contents' }] })).toEqual([
      'own fill',
      'stroke',
      'fill',
      'own stroke',
    ]);
    // The reverse case: a text has no own fill item, so that one is dropped and `contents` is put
    // in at the bottom.
    expect(types(createText('', 0, 0, { appearance: [{ type: 'fill', base: true }, fill()] }))).toEqual([
      'contents',
      'fill',
    ]);
    expect(types(createImage('', 1, 1))).toEqual([]);
  });

  it('around a live group leaves its contents live', () => {
    const test = (node: Node) => node.type === 'group' && node.name === 'row';
    // The kind stays registered for the tests that follow, so its test matches just groups with
    // the name `row`.
    registerLiveKind('row', { test, generate: () => ({ items: [] }) });
    const row = createGroup([], { id: 'n', name: 'row', appearance: [fill()] });
    const { items } = artwork(drawing([row, rectPath('a', 0, 0, 1, 1)]));
    // The first item is the contents, which must still be recognized as a `row`. The second is the
    // repainted copy, which is no longer live.
    expect(items.map(item => liveGeneratorOf(item)?.key)).toEqual(['row', undefined]);
  });

  it('is not stored while it says no more than the node', () => {
    const path = rectPath('a', 0, 0, 1, 1);
    const own: AppearanceItem[] = [
      { type: 'fill', base: true, opacity: 1, effects: [] },
      { type: 'stroke', base: true, hidden: false, strokeWidth: 5 },
    ];
    // Default values such as opacity 1 or an empty list of effects count as saying nothing. So
    // does a width on an own stroke, which is dropped.
    expect(normalizeAppearance(path, own)).toEqual({ appearance: undefined });
    expect(normalizeAppearance(path, [])).toEqual({ appearance: undefined });
    // One real difference, the opacity of 0.5, is enough to store the stack. The own stroke is
    // then stored too, but without its width of 5.
    expect(normalizeAppearance(path, [{ ...own[0], opacity: 0.5 }, own[1]]).appearance).toEqual([
      { type: 'fill', base: true, opacity: 0.5 },
      { type: 'stroke', base: true },
    ]);
    const text = createText('', 0, 0);
    expect(normalizeAppearance(text, [{ type: 'contents' }]).appearance).toBeUndefined();
    expect(normalizeAppearance(text, [{ type: 'contents', hidden: true }]).appearance).toHaveLength(1);
  });

  it('draws a path once for each item that shows something', () => {
    // Two of these four items draw nothing: the hidden fill and the stroke of width 0. With the
    // path's own fill and stroke, four objects remain.
    const appearance = [
      fill(red, { effects: [{ type: 'blur' }] }),
      fill(blue, { hidden: true }),
      stroke(0),
      stroke(6, { opacity: 0.5 }),
    ];
    const base = {
      stroke: black,
      strokeWidth: 2,
      strokeCap: 'round',
      opacity: 0.5,
      effects: [{ type: 'roundCorners', radius: 1 }],
    } as const;
    // The effects are copied because `as const` makes the list readonly.
    const doc = drawing(rectPath('n', 0, 0, 10, 10, { ...base, effects: [...base.effects], appearance }));
    const { items } = artwork(doc);
    expect(items.map(item => item.appearanceItem)).toEqual(['fill base', 'fill', 'stroke base', 'stroke']);
    // The path's own effect is passed on to the items together with the frame of the path, here
    // its 10 by 10 box.
    const spread = { type: 'roundCorners', radius: 1, frame: { x: 0, y: 0, w: 10, h: 10 } };
    // The item's own effects come before those of the path. The path's opacity of 0.5 isn't
    // repeated in the item, which has 1.
    expect(items[1]).toMatchObject({
      fill: red,
      stroke: null,
      source: 'n',
      opacity: 1,
      effects: [{ type: 'blur' }, spread],
    });
    expect(items[2]).toMatchObject({ fill: null, stroke: black, strokeWidth: 2, strokeCap: 'round' });
    // An added stroke doesn't inherit the round cap of the path, and its opacity of 0.5 is its
    // own.
    expect(items[3]).toMatchObject({ stroke: blue, strokeWidth: 6, strokeCap: 'butt', opacity: 0.5 });
    expect([
      hasAppearanceStroke(doc.get('n')!),
      hasAppearanceStroke({ ...doc.get('n')!, stroke: null, appearance: [stroke(0)] } as Node),
    ]).toEqual([true, false]);
  });

  it('paints the whole text, whatever its runs say', () => {
    const runs: TextRun[] = [{ len: 2, stroke: red, fontSize: 20 }, { len: 2 }];
    const doc = drawing(createText('Text', 0, 20, { id: 'n', runs, appearance: [stroke(2)] }));
    const [contents, stroked] = artwork(doc).items as TextNode[];
    expect(contents.runs).toEqual(runs);
    expect(stroked).toMatchObject({ stroke: blue, fill: null });
    // The stroke of the first run is removed so that it can't override the item's paint, while the
    // font size stays because it shapes the glyphs.
    expect(stroked.runs).toEqual([{ len: 2, fontSize: 20 }, { len: 2 }]);
  });

  it('strokes a scaled text as wide as it says', () => {
    const item = { ...stroke(2), dash: [6] };
    const doc = drawing(
      createText('A', 0, 20, { id: 'n', transform: [4, 0, 0, 4, 0, 0], appearance: [item] }),
    );
    // The text's own transform enlarges everything by 4, so lengths are divided by it first: 2 / 4
    // = 0.5 and 6 / 4 = 1.5.
    expect(artwork(doc).items[1]).toMatchObject({ strokeWidth: 0.5, dash: [1.5], dashOffset: 0 });
  });

  it('of a group repaints its paths and texts, but neither images nor its clipping path', () => {
    // The first entry of an array given to `drawing` is the group and the rest are its children.
    // With `clip`, the last child is the clipping path.
    const group = createGroup([], { id: 'n', clip: true, appearance: [fill()] });
    const doc = drawing([
      group,
      rectPath('a', 0, 0, 5, 5),
      createImage('', 5, 5, undefined, { id: 'i' }),
      [createGroup([], { id: 'in' }), rectPath('b', 0, 0, 5, 5)],
      rectPath('clip', 0, 0, 3, 3),
    ]);
    const { items, get } = artwork(doc);
    const [contents, painted] = items;
    expect(contents).toMatchObject({ clip: true, source: 'n', children: ['a', 'i', 'in', 'clip'] });
    expect(painted).toMatchObject({ clip: true, appearanceItem: 'fill' });
    // The image is missing from the painted copy, the inner group has no fill itself, and the
    // clipping path keeps its original one.
    expect(get(painted).map(node => [node.source ?? node.id, node.fill])).toEqual([
      ['a', red],
      ['in', undefined],
      ['clip', doc.get('clip')!.fill],
    ]);
    // The clipping path limits the bounds to 3 by 3, although the children measure 5 by 5.
    expect(geometricBounds(doc, doc.get('n'))).toEqual({ x: 0, y: 0, w: 3, h: 3 });
  });

  it('of a layer is drawn around its own children', () => {
    const doc = drawing(rectPath('a', 0, 0, 5, 5));
    doc.nodes.set('layer', { ...doc.get('layer')!, appearance: [fill()] } as Node);
    const { items } = appearanceExpansion(doc, doc.get('layer')!);
    expect(items.map(item => item.id === 'a' || item.appearanceItem)).toEqual([true, 'fill']);
    // A second call must return the very same array, so the result is reused while the document is
    // unchanged.
    expect(appearanceExpansion(doc, doc.get('layer')!).items).toBe(items);
  });

  it('of a layer repaints what its sublayers hold, too', () => {
    const doc = drawing(rectPath('a', 0, 0, 5, 5));
    doc.transact('Sublayer', () => {
      doc.insert({ ...createLayer('In'), id: 'in' }, 'layer');
      doc.move('a', 'in');
      // The contents are hidden, so the painted copy is the first item below.
      doc.update('layer', { appearance: [{ type: 'contents', hidden: true }, fill()] });
    });
    const { items, vdoc } = appearanceExpansion(doc, doc.get('layer')!);
    const inner = vdoc.get(items[0].children![0])!;
    // In the artwork, the sublayer is replaced by a group that names it as its source.
    expect(inner).toMatchObject({ type: 'group', source: 'in' });
    expect(vdoc.get(inner.children![0])).toMatchObject({ source: 'a', fill: red });
  });

  it('follows its node through transforms', () => {
    const linear = { type: 'linear', angle: 0, stops: [] } as never;
    const doc = drawing(rectPath('n', 0, 0, 10, 10, { appearance: [fill(linear), stroke(2), stroke()] }));
    doc.transact('Scale', () => transformNodes(doc, ['n'], scaleMatrix(2), { scaleStrokes: true }));
    // The gradient gets explicit ends that span the scaled box, from 0 to 2 · 10 = 20, and the
    // stroke width of 2 becomes 4.
    expect(doc.get('n')!.appearance).toMatchObject([{ fill: { x1: 0, x2: 20 } }, { strokeWidth: 4 }, {}]);
    expect(doc.get('n')!.appearance![2]).not.toHaveProperty('strokeWidth');
    const before = doc.get('n')!.appearance;
    doc.transact('Rotate', () => transformNodes(doc, ['n'], rotateMatrix(0)));
    expect(doc.get('n')!.appearance).toEqual(before);
  });

  it('of a group goes on fitting each object after transforms', () => {
    const stops = [red, blue].map(({ color }, offset) => ({ offset, color }));
    const doc = drawing([
      createGroup([], { id: 'n', appearance: [fill({ type: 'linear', angle: 0, stops })] }),
      rectPath('a', 0, 0, 10, 10),
      rectPath('b', 20, 0, 10, 10),
    ]);
    // Finds the fill by its type, so the position in the stored stack doesn't matter.
    const painted = () => doc.get('n')!.appearance!.find(({ type }) => type === 'fill')!.fill;
    doc.transact('Scale', () => transformNodes(doc, ['n'], scaleMatrix(3)));
    // Unlike the gradient of a single path, this one keeps its angle and gets no fixed ends, as it
    // has to fit each child separately.
    expect(painted()).toEqual({ type: 'linear', angle: 0, stops });
    doc.transact('Rotate', () => transformNodes(doc, ['n'], rotateMatrix(90)));
    expect(painted()).toEqual({ type: 'linear', angle: -90, stops });
    const points = [{ x: 0.1, y: 0.2, color: '#ff0000' }];
    const freeform = { type: 'freeform', mode: 'points', points } as const;
    doc.transact('Paint', () => doc.update('n', { appearance: [fill(freeform)] }));
    // Together with the turn by 90° above, the objects are now rotated by 120°.
    doc.transact('Rotate', () => transformNodes(doc, ['n'], rotateMatrix(30)));
    expect(painted()).toEqual(freeform);
    doc.transact('Reflect', () => transformNodes(doc, ['n'], [-1, 0, 0, 1, 0, 0]));
    // The frame of an object rotated by 120° now has an angle of 60°, in which the colors are upside down.
    expect(painted()).toMatchObject({ points: [{ x: 0.1, y: expect.closeTo(0.8) }] });
  });

  it('expands to a group with an object for each item', () => {
    // The annotation keeps the matrix a tuple of six numbers; it would otherwise widen to
    // `number[]`.
    const mask = {
      art: { root: '', nodes: [] },
      transform: [1, 0, 0, 1, 0, 0] as [number, number, number, number, number, number],
    };
    const doc = drawing(
      rectPath('a', 0, 0, 1, 1),
      rectPath('n', 0, 0, 10, 10, { opacityMask: mask, appearance: [fill(), stroke(6)] }),
    );
    const group = doc.transact('Expand', () => expandLiveNode(doc, 'n'))!;
    expect(doc.get('layer')!.children).toEqual(['a', group.id]);
    // The mask moves to the group as the same object, so it applies once to the whole and not to
    // each item.
    expect(group.opacityMask).toBe(mask);
    const items = doc.children(group.id);
    expect(items.map(item => [item.fill, item.strokeWidth])).toEqual([
      [{ type: 'solid', color: '#ffffff' }, 1],
      [red, 1],
      [null, 6],
    ]);
    // `in` also fails for a key that is present but undefined, so the marker must really be gone
    // from the expanded objects.
    for (const item of items) expect([item.appearance, 'appearanceItem' in item]).toEqual([undefined, false]);
  });
});
