/*
 * Checks how a document finds, edits and applies its brushes, and how paths become brush artwork.
 * The cases in the describe block start from a fresh drawing, so an edit in one can't reach the
 * next. That drawing names one brush on a node and one inside an appearance stack, because
 * lookups, deletion and overrides have to deal with both places. The last two cases build drawings
 * of their own, and the gradient case follows captured artwork through makeBrush into
 * generateBrushStroke.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { createGroup, createPath, createText } from '../core/document/create-node';
import type { Document } from '../core/document/document';
import type { PathNode } from '../core/document/node';
import type { GradientPaint } from '../core/document/paint-types';
import './brush-artwork';
import { makeAnchor } from '../core/geometry/curves';
import { generateBrushStroke } from '../engines/brushes/brush-stroke';
import { makeBrushRange } from '../engines/brushes/brush-types';
import { expandAppearanceOf } from '../geometry/commands/expand-appearance';
import { brushLibraries } from './brush-catalog';
import { captureBrushArt } from './capture-brush-art';
import {
  documentBrushes,
  findBrush,
  nodesUsingBrush,
  resolveBrush,
  unusedBrushIds,
} from './document-brushes';
import {
  deleteBrushes,
  duplicateBrushes,
  insertBrush,
  makeBrush,
  moveBrush,
  setBrushOverrides,
} from './edit-brushes';
import { brushArtwork, registerStrokeKinds } from './stroke-kinds';

const RED = { type: 'solid', color: '#ff0000' } as const;
/**
 * The extra fields are spread last, so they can replace the red stroke as well as add to it.
 */
const stroked = (id: string, extra: Partial<PathNode>) =>
  rectPath(id, 0, 0, 10, 10, { stroke: RED, ...extra });
const names = (doc: Document) => documentBrushes(doc).map(({ name }) => name);

describe('the brushes of a document', () => {
  let doc: Document;
  beforeEach(() => {
    // The angle is a plain number where the type expects a variation, hence the cast. The second
    // node has its brush only in the stack, so its own brush field stays undefined.
    doc = drawing(
      stroked('own', { brush: { id: 'def.basic', seed: 5, velocity: [[0, 1]], angle: 9 as never } }),
      stroked('stack', {
        appearance: [{ type: 'stroke', stroke: RED, strokeWidth: 2, brush: { id: 'def.dots' } }],
      }),
    );
  });

  it('are the default ones until they are changed, and built-in ones are found anyway', () => {
    expect(names(doc)).toHaveLength(7);
    // These counts follow the library arrays in order, so adding a built-in brush means changing
    // its number here.
    expect(brushLibraries().map(({ brushes }) => brushes.length)).toEqual([10, 8, 4, 7, 8, 7]);
    // An empty list counts as a change and doesn't bring the defaults back, unlike a list that was
    // never set.
    doc.transact('Empty', () => doc.updateRoot({ brushes: [] }));
    expect(names(doc)).toEqual([]);
    expect([findBrush(doc, 'def.basic')?.name, findBrush(doc, 'lib.scatter.stars')?.type]).toEqual([
      'Basic',
      'scatter',
    ]);
  });

  it('are copied, moved and put behind one another', () => {
    duplicateBrushes(doc, ['def.basic']);
    duplicateBrushes(doc, ['def.basic']);
    // A copy goes right behind its original, so the second copy stands before the first.
    expect(names(doc).slice(0, 3)).toEqual(['Basic', 'Basic copy 2', 'Basic copy']);
    // Position 99 lies far past the nine brushes and puts the brush at the end.
    moveBrush(doc, 'def.basic', 99);
    expect(names(doc).at(-1)).toBe('Basic');
    const brush = doc.transact('New', () => insertBrush(doc, makeBrush({ type: 'bristle', size: 9 })));
    expect(brush).toMatchObject({ name: 'Bristle', size: 9, density: 40 });
    expect(() => makeBrush({ type: 'spray' as 'art' })).toThrow('Unknown brush type spray');
  });

  it('are in use by strokes of a stack as well', () => {
    expect([nodesUsingBrush(doc, 'def.basic'), nodesUsingBrush(doc, 'def.dots')]).toEqual([
      ['own'],
      ['stack'],
    ]);
    // Seven defaults less the two in use leave five.
    expect(unusedBrushIds(doc)).toHaveLength(5);
    deleteBrushes(doc, ['def.basic', 'def.dots'], 'remove');
    expect(documentBrushes(doc)).toHaveLength(5);
    // Deleting takes only the brush from the stroke. Its paint and width of 2 stay.
    expect([doc.get('own')!.brush, doc.get('stack')!.appearance![0]]).toEqual([
      undefined,
      { type: 'stroke', stroke: RED, strokeWidth: 2 },
    ]);
  });

  it('leave a path where it is along which they paint nothing', async () => {
    registerStrokeKinds();
    await brushArtwork();
    // Both anchors share one place, so the path has no length to paint along.
    const point = createPath([makeAnchor(5, 5), makeAnchor(5, 5)], false, { fill: null }, { id: 'point' });
    doc.transact('Point', () => doc.insert({ ...point, brush: { id: 'def.chisel' } }, 'layer'));
    expect(doc.transact('Expand', () => expandAppearanceOf(doc, 'point'))).toBe('point');
    expect(doc.get('point')).toMatchObject({ type: 'path', brush: { id: 'def.chisel' } });
  });

  it('have other settings on single strokes, which keep how they were drawn', () => {
    expect(resolveBrush(doc, doc.get('own')!)).toMatchObject({ name: 'Basic', angle: 9, seed: 5 });
    // The name isn't a setting that a stroke may override, so the cast gets it past the compiler
    // and the result below still says Basic.
    doc.transact('Options', () =>
      setBrushOverrides(doc, ['own', 'stack'], { size: makeBrushRange(3), name: 'x' } as object),
    );
    // The seed and velocity describe how the stroke was drawn and must survive a change of
    // options.
    expect(doc.get('own')!.brush).toMatchObject({ id: 'def.basic', seed: 5, velocity: [[0, 1]] });
    expect(resolveBrush(doc, doc.get('own')!)).toMatchObject({ name: 'Basic', size: { min: 3 } });
    expect(doc.get('stack')!.brush).toBeUndefined();
  });
});

it('artwork for a brush is made of the paths in groups, without type and clipping paths', () => {
  const clip = rectPath('clip', 0, 0, 5, 5);
  const group = createGroup(undefined, { id: 'group', clip: true, opacity: 0.5 });
  const text = createText('Hello', 0, 0);
  // The clip path comes last in the group, which is what makes it the clipping path.
  const doc = drawing([group, stroked('a', { strokeWidth: 4, opacity: 0.5 }), clip], text);
  const capture = (...ids: string[]) =>
    captureBrushArt(
      doc,
      ids.map(id => doc.get(id)),
    );
  expect(capture(text.id)).toEqual({ art: null, skipped: 1 });
  // Opacity is 0.5 of the group times 0.5 of the path. The stroke of 4 adds 2 on each side of the
  // 10 wide path, which gives 14 from -2. Only the text counts as skipped, not the missing node.
  expect(capture('group', text.id, 'missing')).toMatchObject({
    art: { items: [{ opacity: 0.25, stroke: RED, strokeWidth: 4 }], bounds: { x: -2, y: -2, w: 14, h: 14 } },
    skipped: 1,
  });
});

it('gradients of artwork lie along a line that runs down as along any other', () => {
  const gradient: GradientPaint = {
    type: 'linear',
    angle: 0,
    stops: [
      { offset: 0, color: '#ff0000' },
      { offset: 1, color: '#0000ff' },
    ],
    x1: 0,
    y1: 0,
    x2: 20,
    y2: 0,
  };
  const box = rectPath('box', 0, 0, 40, 10, { fill: gradient, stroke: null });
  const { art } = captureBrushArt(drawing(box), [box]);
  const down = [{ anchors: [makeAnchor(5, 100), makeAnchor(5, 180)], closed: false }];
  const [{ fill }] = generateBrushStroke(
    down,
    { stroke: RED, strokeWidth: 1 },
    makeBrush({ type: 'art', art }),
    {},
  );
  // The artwork is 40 long and the path 80, so it is stretched to twice its length. The gradient
  // ends at 20 of 40, which lands 40 below the start at 100.
  expect(fill).toMatchObject({ y1: expect.closeTo(100), y2: expect.closeTo(140) });
});
