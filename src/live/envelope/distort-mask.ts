/*
 * Collects the artwork of an opacity mask as an item, bends it with the current mapping of the
 * distortion and returns a mask that holds the result. A mask without artwork is returned
 * unchanged.
 */
import { ENLARGED } from '../../core/bounds/transform-options';
import { transformIntoVirtual } from '../../core/bounds/virtual-copies';
import type { Node, OpacityMask } from '../../core/document/node';
import { IDENTITY_MATRIX, isIdentityMatrix } from '../../core/geometry/matrix';
import { isMasked, maskArtOf } from '../../core/live/mask-art';
import { VirtualDocument } from '../../core/live/virtual-document';
import { collectContentItem } from './content-items';
import type { ContentsDistortion } from './distort-contents';

/** Distorts the opacity mask of an object together with the object. */
export function distortMask(distortion: ContentsDistortion, mask: OpacityMask): OpacityMask {
  const art = isMasked({ opacityMask: mask }) && maskArtOf(distortion.doc, mask);
  if (!art) return mask;
  const placed = new Map<string, Node>();
  const root = isIdentityMatrix(art.transform)
    ? art.root
    : transformIntoVirtual(art.view, art.root, art.transform, placed, { options: ENLARGED });
  const item = collectContentItem(new VirtualDocument(art.view, placed), root, {
    distortAppearance: distortion.options.distortAppearance,
    source: root.id,
  });
  // Keeps the nodes of the mask out of the artwork of the envelope.
  const bent = item && distortion.apart(item);
  if (!bent) return mask;
  // The old transform is already part of the bent artwork and would be applied twice if it were
  // kept.
  return { ...mask, art: bent, transform: [...IDENTITY_MATRIX], editing: undefined };
}
