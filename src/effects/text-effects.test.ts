/*
 * Tests how text with path effects is generated as outlines, and that text converted to real
 * outlines keeps its look. Fonts are read from disk, and shapes are examined after the artwork has
 * settled, because text is first drawn as it is. Each test builds a small document whose text has
 * the id "t" and compares generated shapes, mostly by the x coordinates of their anchors.
 */
import { readFile } from 'node:fs/promises';
import { expect, it } from 'vitest';
import { drawing } from '../../test/fixtures/drawing';
import { visualBounds } from '../core/bounds/node-bounds';
import { createGroup, createText } from '../core/document/create-node';
import { childRecords } from '../core/document/document-view';
import type { CompoundNode, Effect, Node, TextNode } from '../core/document/node';
import type { Paint, SolidPaint } from '../core/document/paint-types';
import { rotateMatrix } from '../core/geometry/matrix';
import '../core/live/core-live-kinds';
import type { Document } from '../core/document/document';
import { generateLive } from '../core/live/generate-live';
import { isLiveNode, registerLiveKind } from '../core/live/live-kinds';
import { effectSubpaths } from '../core/live/path-effects';
import { artworkSettled } from '../core/live/settled-artwork';
import { fontSource } from '../engines/type/fonts/load-fonts';
import { TextEngineHooks } from '../engines/type/layout/hooks';
import './distort-effects';
import { makeEffect } from '../core/live/effect-types';
import { outlineTextNode } from '../type/commands/create-outlines';
import { textEffectsKind } from './text-effects-kind';

registerLiveKind('textEffects', textEffectsKind);
// Replaces the loading of fonts by URL with files below the working directory, so the tests need
// no server.
fontSource.read = async url => {
  const { buffer, byteOffset, byteLength } = await readFile(process.cwd() + url);
  // A Node buffer can be a view into a larger shared one, so exactly its own bytes are cut out.
  return buffer.slice(byteOffset, byteOffset + byteLength);
};

const [RED, BLUE] = ['#ff0000', '#0000ff'].map((color): Paint => ({ type: 'solid', color }));
const MOVE = makeEffect('transform', { moveV: 100 })!;

function textWith(effects: Effect[], extra: Partial<TextNode> = {}) {
  const text = createText('AbA', 0, 0, { id: 't', fill: RED, effects, ...extra });
  return drawing([createGroup([], { id: 'g' }), text]);
}

/** Returns the generated shapes of the text after its font has loaded. */
async function shapesOf(doc: Document) {
  // Without this wait, the single item would be the plain text and not a parent of shapes.
  await artworkSettled(doc);
  const { items, vdoc } = generateLive(doc, doc.get('t'));
  return { shapes: childRecords(vdoc, items[0]) as CompoundNode[], vdoc };
}

it('draws text as it is until its font has come, then with its effects', async () => {
  const doc = textWith([MOVE, { type: 'dropShadow' }], { opacity: 0.5 });
  // Generated before the font is there. The text comes without effects and at full opacity,
  // although the object has two effects and an opacity of 0.5.
  const { items, vdoc } = generateLive(doc, doc.get('t'));
  expect(items).toEqual([expect.objectContaining({ type: 'text', source: 't', effects: [], opacity: 1 })]);
  // If the substitute were live too, it would have to be generated in turn.
  expect(isLiveNode(vdoc.get(items[0].id))).toBe(false);
  const { shapes } = await shapesOf(doc);
  // Three letters of the same color give a single compound shape.
  expect(shapes.map(({ type, fill, source }) => [type, fill, source])).toEqual([['compound', RED, 't']]);
  // The baseline is at 0 and moves by 100. Letters rise above it, so their top is expected a
  // little before 100.
  expect(visualBounds(doc, doc.get('t'))!.y).toBeGreaterThan(80);
  // A hidden effect must not turn the text into outlines.
  const hidden = textWith([{ ...MOVE, hidden: true }]);
  expect(isLiveNode(hidden.get('t'))).toBe(false);
});

it('keeps the colors of characters apart, and bends all of them as one object', async () => {
  const runs = [{ len: 1 }, { len: 1, fill: BLUE }, { len: 1 }];
  // Scales from the left edge, so the result shows whether that is the edge of the whole text or
  // of one letter.
  const twice = makeEffect('transform', { scaleH: 2, origin: [0, 0] })!;
  const { shapes, vdoc } = await shapesOf(
    textWith([twice], { runs, transform: [2, 0, 0, 2, 0, 0], strokeWidth: 3, stroke: RED }),
  );
  // The middle letter has a color of its own, which splits the text into three shapes. The
  // transform doubles the size, so a stroke of 3 becomes 6.
  expect(shapes.map(({ fill, strokeWidth }) => [fill, strokeWidth])).toEqual([
    [RED, 6],
    [BLUE, 6],
    [RED, 6],
  ]);
  // The left edge of each letter with the effect applied.
  const edges = shapes.map(shape =>
    Math.min(...effectSubpaths(vdoc, shape).flatMap(({ anchors }) => anchors.map(({ x }) => x))),
  );
  // The left edges without the effect, read from the paths themselves. A letter that starts 10
  // after the first one has to end up 20 after it. Had each letter been scaled by itself, it would
  // have kept its own left edge.
  const plain = shapes.map(shape =>
    Math.min(
      ...childRecords(vdoc, shape).flatMap(path =>
        (path as Node & { type: 'path' }).anchors.map(({ x }) => x),
      ),
    ),
  );
  // All letters move away from the left edge of the first one.
  expect(edges.map(edge => edge - plain[0])).toEqual(
    plain.map(edge => expect.closeTo(2 * (edge - plain[0]))),
  );
});

it('follows a frame whose text is set anew though its record is the same', async () => {
  const doc = textWith([MOVE], { kind: 'area', width: 100, height: 50 });
  await shapesOf(doc);
  const before = generateLive(doc, doc.get('t'));
  // While nothing has changed, the very same result is returned. The comparison by identity below
  // relies on this.
  expect(generateLive(doc, doc.get('t'))).toBe(before);
  const square = [0, 20].flatMap(x => [
    { x, y: x },
    { x: 20 - x, y: 20 },
  ]);
  // Gives the frame something to wrap around without touching its record, so just the layout can
  // reveal the change.
  TextEngineHooks.wraps = () => ({ deps: [square], list: [{ polys: [square] }] });
  try {
    expect(generateLive(doc, doc.get('t'))).not.toBe(before);
  } finally {
    // Reset even if the expectation fails, as the hook is shared with the tests that follow.
    TextEngineHooks.wraps = null;
  }
});

it.each([
  [
    'as rough as they were, each in its own way',
    makeEffect('roughen', { size: 2, relative: false, seed: 5 })!,
    0,
  ],
  ['bent along their line where that is turned', makeEffect('warp', { bend: 0.5 })!, 30],
])('outlined letters stay %s', async (_, effect, angle) => {
  const doc = textWith([effect], { transform: rotateMatrix(angle) });
  const { shapes, vdoc } = await shapesOf(doc);
  // Outlines are made from the same node whose generated shapes were just read, so both sides
  // start from the same letters and effect.
  const { group, descendants } = await outlineTextNode(doc.get('t') as TextNode);
  doc.transact('Outlines', () => doc.insert(group, doc.layers[0].id, 0, descendants));
  const outlined = generateLive(doc, doc.get(group.id));
  const letters = childRecords(outlined.vdoc, outlined.items[0]);
  const anchorsOf = (view: typeof vdoc, nodes: readonly Node[]) =>
    nodes.flatMap(node => effectSubpaths(view, node).flatMap(({ anchors }) => anchors.map(({ x }) => x)));
  const before = anchorsOf(vdoc, shapes);
  const after = anchorsOf(outlined.vdoc, letters);
  // Checked first because the next line pairs anchors by index, and missing ones at the end would
  // go unnoticed there.
  expect(after.length).toBe(before.length);
  // The largest shift of an anchor along x, with room for rounding errors.
  expect(Math.max(...after.map((x, i) => Math.abs(x - before[i])))).toBeLessThan(1e-6);
});

it('outlined letters keep a gradient that was added running through all of them, and its effects', async () => {
  // The index serves as the offset, so red is at 0 and blue at 1.
  const stops = [RED, BLUE].map((paint, offset) => ({
    offset,
    color: (paint as SolidPaint).color,
    opacity: 1,
  }));
  // The gradient has an angle but no end points, so what it spans depends on the object it is
  // drawn on.
  const added = { type: 'fill', fill: { type: 'linear', angle: 0, stops } } as const;
  const doc = textWith([MOVE], { appearance: [{ type: 'contents' }, added] });
  const { group, descendants } = await outlineTextNode(doc.get('t') as TextNode);
  const [inner] = descendants;
  // The effects stay on the outer group, while the added fill moves to the one group inside it.
  expect([group.effects, group.appearance, group.children]).toEqual([[MOVE], undefined, [inner.id]]);
  // The fill now has end points of its own, which lets one gradient run through the letters
  // instead of starting anew in each.
  expect(inner.appearance).toMatchObject([{ type: 'contents' }, { fill: { x1: 0, x2: expect.any(Number) } }]);
});
