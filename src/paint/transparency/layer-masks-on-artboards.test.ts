/*
 * Checks that the mask of a layer moves with the only artboard it is on, and that duplicating that
 * artboard gives the copied artwork a masked group of its own outside the layer. One document goes
 * through all the steps in order, so each expected position builds on the steps before it.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { duplicateArtboard, moveArtboardBy } from '../../arrangement/artboards/artboard-list';
import { plug } from '../../base/plug';
import { visualBounds } from '../../core/bounds/node-bounds';
import { transformRectBounds } from '../../core/bounds/rects';
import { artboardCompanions, artboardCopies } from '../../core/document/artboard-companions';
import type { OpacityMask } from '../../core/document/node';
import { maskArtOf } from '../../core/live/mask-art';
import { keepLayerMasks, layerMasksOnArtboard } from './layer-masks-on-artboards';

test('artboards take the masks of layers along, and copies of them have their own', () => {
  const doc = drawing(rectPath('a', 10, 10, 40, 40));
  const opacityMask: OpacityMask = {
    art: { root: 'mask', nodes: [rectPath('mask', 20, 20, 30, 30)] },
    transform: [1, 0, 0, 1, 0, 0],
    clip: true,
  };
  // Moving and copying artboards reach layer masks only through these two plugs.
  const hooks = [plug(artboardCompanions, layerMasksOnArtboard), plug(artboardCopies, keepLayerMasks)];
  const placeOfMask = (id: string) => {
    const { view, root, transform } = maskArtOf(doc, doc.get(id)!.opacityMask!)!;
    return transformRectBounds(visualBounds(view, root)!, transform).x;
  };
  doc.transact('Mask', () => doc.update('layer', { opacityMask, opacity: 0.5 }));
  doc.transact('Move', () => moveArtboardBy(doc, 0, 700, 0, { withArtwork: true }));
  // The mask's left edge starts at 20 and moves by 700.
  expect(placeOfMask('layer')).toBe(720);
  const { artwork } = doc.transact('Copy', () => duplicateArtboard(doc, 0, 700, 0, { withArtwork: true }));
  expect(doc.get(artwork[0])!.opacity).toBe(0.5);
  expect(doc.isAncestor('layer', artwork[0])).toBe(false);
  // Copying leaves the original mask at 720 and takes the copied path out of the layer again.
  expect([placeOfMask('layer'), doc.get('layer')!.children]).toEqual([720, ['a']]);
  // A mask that reaches over two artboards stays.
  doc.transact('Enlarge', () =>
    doc.update('layer', { opacityMask: { ...opacityMask, transform: [100, 0, 0, 1, 0, 0] } }),
  );
  doc.transact('Move', () => moveArtboardBy(doc, 0, 10, 0, { withArtwork: true }));
  // The scale of 100 puts the left edge at 20 × 100 = 2000; a mask that moved along would be at
  // 2010.
  expect(placeOfMask('layer')).toBe(2000);
  for (const end of hooks) end();
});
