/*
 * Tests the artwork that is generated for strokes with a brush or a varying width: its pieces,
 * overprinting, bounds, expansion and mirroring. Most tests build a node with `stroke` or
 * `rectPath`, put it into a small document and look at what `generateLive` returns or at the node
 * after an edit. The stroke kinds are registered once for the whole file, and the tests that
 * change shared limits or effects do so on module state.
 */
import { describe, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { artworkReady } from '../base/artwork-modules';
import { visualBounds } from '../core/bounds/node-bounds';
import { transformNodes } from '../core/bounds/transform-nodes';
import { createPath } from '../core/document/create-node';
import type { PathNode } from '../core/document/node';
import { lineAnchors } from '../core/geometry/shapes';
import { expandLiveNode } from '../core/live/expand-live';
import { generateLive } from '../core/live/generate-live';
import { generationHooks, generationLimit } from '../core/live/generation-count';
import { liveGeneratorOf } from '../core/live/live-kinds';
import { registerPathEffect } from '../core/live/path-effect-registry';
import { renewProvisionalArtwork } from '../core/live/path-effects';
import { findBrush } from './document-brushes';
import { replaceBrush } from './edit-brushes';
import { registerStrokeKinds } from './stroke-kinds';

// Both steps have to come before the tests, which generate artwork synchronously and so can't wait
// for modules to load.
registerStrokeKinds();
await artworkReady();

const RED = { type: 'solid', color: '#ff0000' } as const;
/**
 * Full width on both sides at the start, narrowing to nothing at the end.
 */
const TAPER = [
  { t: 0, l: 1, r: 1 },
  { t: 1, l: 0, r: 0 },
];

/**
 * A horizontal line of length 100 and width 4, with the taper unless told otherwise. Passing
 * `widthProfile: undefined` removes the taper, because the spread overwrites the default even with
 * undefined.
 */
function stroke(extra: Partial<PathNode> = {}): PathNode {
  const style = { fill: null, stroke: { type: 'solid', color: '#ff0000' }, strokeWidth: 4 } as const;
  return createPath(lineAnchors(0, 0, 100, 0), false, style, { id: 'a', widthProfile: TAPER, ...extra });
}

const artwork = (node: PathNode, doc = drawing(node)) => generateLive(doc, doc.get(node.id)!);

describe('a brushed stroke', () => {
  it('is drawn over the fill by its brush, or as a plain one while the brush is missing', () => {
    const node = rectPath('a', 0, 0, 50, 50, {
      stroke: RED,
      strokeWidth: 1,
      opacity: 0.5,
      brush: { id: 'def.dots' },
    });
    const { items } = artwork(node);
    // The fill comes first, without the stroke. The node's opacity of 0.5 isn't repeated on the
    // piece, which would apply it twice.
    expect(items[0]).toMatchObject({ fill: node.fill, stroke: null, opacity: 1, source: 'a' });
    expect(items.slice(1).every(({ fill, stroke }) => fill?.type === 'solid' && !stroke)).toBe(true);
    // With an unknown brush id, the stroke falls back to its own paint and width, still as a
    // separate item over the fill.
    const [fill, plain] = artwork({ ...node, brush: { id: 'gone' } }).items;
    expect([fill.stroke, plain]).toMatchObject([null, { fill: null, stroke: RED, strokeWidth: 1 }]);
    // Without a stroke there is nothing to brush, so only the fill is left.
    expect(artwork({ ...node, stroke: null }).items).toHaveLength(1);
  });

  it('overprints as the stroke does, and its fill as the fill', () => {
    const node = rectPath('a', 0, 0, 50, 50, { stroke: RED, strokeWidth: 1, overprintStroke: true });
    for (const kind of [{ brush: { id: 'def.dots' } }, { widthProfile: TAPER }]) {
      // Separates the fill from the pieces of the stroke, as `overprintStroke` may affect only the
      // latter.
      const [fill, ...pieces] = artwork({ ...node, ...kind }).items;
      expect([!!fill.overprintFill, pieces.every(piece => piece.overprintFill)]).toEqual([false, true]);
    }
  });

  it('keeps the white details of its brush where it overprints', () => {
    const brush = { id: 'lib.scatter.leaves' };
    const overprints = (node: PathNode) => artwork(node).items.map(({ overprintFill }) => !!overprintFill);
    const leaves = stroke({ widthProfile: undefined, brush, overprintStroke: true });
    // The first piece takes the overprint of the stroke and the second doesn't. With a white
    // stroke, as below, every piece overprints.
    expect(overprints(leaves).slice(0, 2)).toEqual([true, false]);
    expect(overprints({ ...leaves, stroke: { type: 'solid', color: '#ffffff' } })).not.toContain(false);
  });

  it('is drawn anew when its brush changes or a path effect has more to say', () => {
    // The effect reads this variable, so changing it alters the result without any edit of the
    // document.
    let shift = 0;
    registerPathEffect('late', {
      apply: (subpaths, _effect, { pending }) => {
        // Marks the result as provisional, which is what lets `renewProvisionalArtwork` have it
        // generated again.
        pending();
        return subpaths.map(({ anchors, closed }) => ({
          closed,
          anchors: anchors.map(each => ({ ...each, y: shift, iy: shift, oy: shift })),
        }));
      },
    });
    const doc = drawing(stroke({ brush: { id: 'def.basic' }, effects: [{ type: 'late' }] }));
    const box = () => visualBounds(doc, doc.get('a'))!;
    // The line lies at y = 0 with a width of 4, so the box is 4 high.
    expect(box().h).toBeCloseTo(4, 1);
    shift = 30;
    renewProvisionalArtwork();
    // The line has moved to y = 30, and half of its width of 4 lies above it: 30 - 2 = 28.
    expect(box().y).toBeCloseTo(28, 1);
    const basic = findBrush(doc, 'def.basic')!;
    doc.transact('Edit', () =>
      replaceBrush(doc, { ...basic, size: { mode: 'fixed', value: 3, variation: 0 } } as never),
    );
    // The brush size of 3 multiplies the stroke width of 4, giving 12.
    expect(box().h).toBeCloseTo(12, 1);
  });

  it('stays a plain one where its artwork would be too much', () => {
    const exceeded = vi.fn();
    // The hook and the limit are shared by the whole module, so their values are kept to be put
    // back at the end.
    const [before, most] = [generationHooks.exceeded, generationLimit.anchors];
    Object.assign(generationHooks, { exceeded });
    // Too few anchors for a row of dots, so generation gives up and the plain stroke remains. The
    // hook is expected to report this once.
    generationLimit.anchors = 5;
    expect(artwork(stroke({ brush: { id: 'def.dots' } })).items).toMatchObject([
      { stroke: RED, strokeWidth: 4 },
    ]);
    expect(exceeded).toHaveBeenCalledOnce();
    generationLimit.anchors = most;
    generationHooks.exceeded = before;
  });
});

describe('a stroke of varying width', () => {
  it('is a filled shape, with its arrowheads and the gradient of the whole path', () => {
    const gradient = { type: 'linear', angle: 0, stops: [{ offset: 0, color: '#000000' }] } as const;
    const node = stroke({ stroke: gradient as never, arrowEnd: { shape: 'triangle' } });
    const { items } = artwork(node);
    expect(items).toHaveLength(2);
    // The gradient runs from 0 to 100, the extent of the path, and the arrowhead is the second
    // item.
    expect(items[0]).toMatchObject({ stroke: null, fill: { type: 'linear', x1: 0, x2: 100 } });
    // Without a profile or brush, no generator is needed. With both, as in the next check, the
    // brush wins over the taper.
    expect(liveGeneratorOf(stroke({ widthProfile: undefined }))).toBeNull();
    expect(liveGeneratorOf(stroke({ brush: { id: 'def.basic' } }))?.key).toBe('brush');
  });

  it('expands into one shape with all that the path had as a whole', () => {
    const mask = { art: { root: 'm', nodes: [rectPath('m', 0, 0, 9, 9)] }, transform: [1, 0, 0, 1, 0, 0] };
    const shadow = { type: 'dropShadow' };
    const look = { name: 'Blade', opacity: 0.5, blendMode: 'multiply', opacityMask: mask, effects: [shadow] };
    const doc = drawing(stroke(look as never), rectPath('b', 0, 0, 1, 1));
    const expanded = doc.transact('Expand', () => expandLiveNode(doc, 'a'))!;
    expect(expanded).toMatchObject({ type: 'path', fill: RED, stroke: null, ...look });
    expect([expanded.widthProfile, expanded.source]).toEqual([undefined, undefined]);
    // The expanded shape takes the place of the original, below "b".
    expect(doc.get('layer')!.children).toEqual([expanded.id, 'b']);
    // With a fill as well, one path can't hold both shapes. The result is a group of two, and
    // opacity, mask and effects go to the group instead of its children.
    const filled = drawing(stroke({ fill: RED, ...(look as object) }));
    const group = filled.transact('Expand', () => expandLiveNode(filled, 'a'))!;
    expect(group).toMatchObject({
      type: 'group',
      children: [expect.any(String), expect.any(String)],
      ...look,
    });
  });
});

describe('a mirrored stroke', () => {
  // Maps x to -x and keeps y.
  const MIRROR = [-1, 0, 0, 1, 0, 0] as const;
  const mirror = (node: PathNode) => {
    const doc = drawing(node);
    doc.transact('Reflect', () => transformNodes(doc, ['a'], [...MIRROR]));
    return doc.get('a')!;
  };

  it('looks mirrored: its sides change places', () => {
    const keel = [{ t: 0, l: 1.6, r: 0.4 }];
    // The wide side of 1.6 was on the left and is now on the right.
    expect(mirror(stroke({ widthProfile: keel })).widthProfile![0]).toMatchObject({ l: 0.4, r: 1.6 });
    const scallops = stroke({ brush: { id: 'lib.pattern.scallop', seed: 3 } });
    // A pattern has no widths to swap, so a flag records the flip. The seed stays, and mirroring a
    // second time removes the flag again.
    expect(mirror(scallops).brush).toEqual({ id: 'lib.pattern.scallop', seed: 3, flipAcross: true });
    expect(mirror(mirror(scallops) as PathNode).brush).toEqual({ id: 'lib.pattern.scallop', seed: 3 });
    const item = { type: 'stroke', stroke: RED, strokeWidth: 2, widthProfile: keel } as const;
    // Strokes in the appearance list have profiles of their own, which have to be swapped too.
    expect(mirror(stroke({ appearance: [item] })).appearance![0].widthProfile![0].l).toBe(0.4);
    const stops = [
      { offset: 0, color: '#ff0000' },
      { offset: 1, color: '#0000ff' },
    ];
    const across = { type: 'linear', angle: 0, stops, strokeApply: 'across' } as const;
    // A gradient across the stroke runs from side to side, so its stops are reversed and blue
    // comes first.
    expect(mirror(stroke({ stroke: across })).stroke).toMatchObject({ stops: [{ color: '#0000ff' }, {}] });
  });

  it('keeps them where the path runs the same way again', () => {
    const shape = { kind: 'rect', cx: 25, cy: 25, w: 50, h: 50, radii: 5 } as const;
    // Unlike the scalloped line above, this rectangle has a live shape and runs the same way after
    // mirroring. Its sides are already right, so the brush must not get a flip.
    const brush = { id: 'lib.pattern.scallop' };
    expect(mirror(rectPath('a', 0, 0, 50, 50, { shape, stroke: RED, brush })).brush).toEqual(brush);
  });
});
