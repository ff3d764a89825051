import { intersectRect, transformRectBounds } from '../../../core/bounds/rects';
import { createImage, createPath } from '../../../core/document/create-node';
import { newId } from '../../../core/document/ids';
import type { Node } from '../../../core/document/node';
import { subpathsBounds } from '../../../core/geometry/curves';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import { roundedRectAnchors } from '../../../core/geometry/shapes';
import type { Rect } from '../../../core/geometry/types';
import { dictOf, type PdfDict, PdfStream } from '../../../engines/pdf/objects/values';
import type { ShadingFill, WrapEntry } from '../../import-tree/wrap-entries';
import type { PdfContentInterpreter } from './content-interpreter';
import type { PdfGraphicsState } from './graphics-state';
import { type MeshArtwork, meshesFromShading } from './mesh-shadings';
import { type OperatorTable, ownMatrix, resource } from './operators';
import { whitened } from './patterns';
import { shadingToGradient } from './shading-gradients';

export const SHADING_OPERATORS: OperatorTable = {
  /** Fills the whole clipped area with a shading. */
  sh({ it, resources, gs }, [name]) {
    it.flushText();
    const shading = resource(resources, 'Shading', name);
    const dict = dictOf(shading);
    if (!shading || !dict) return;
    const meshes = gs.forceWhite ? null : meshesFromShading(it.doc, shading, gs.ctm);
    if (meshes) {
      emitMeshes(it, meshes, gs, gs.wraps);
      return;
    }
    const warn = (text: string) => void (gs.forceWhite || it.warn(text));
    const paint = shadingToGradient(it.doc, shading, gs.ctm, 1, warn, { colors: it.colors });
    const fill = gs.forceWhite ? whitened(paint) : paint;
    const area = fill && shownArea(it, gs, dict);
    if (!area) return;
    const { x, y, w, h } = area;
    const anchors = roundedRectAnchors(x, y, w, h);
    const style = { fill, stroke: null, blendMode: gs.bm, opacity: gs.ca };
    const node: Node & ShadingFill = createPath(anchors, true, style);
    node.shadingFill = true;
    it.emit(node, gs);
  },
};

/** Returns the area that a shading can cover; null if there is none. */
function shownArea(it: PdfContentInterpreter, { wraps, ctm }: PdfGraphicsState, dict: PdfDict): Rect | null {
  const boxes = wraps.flatMap(entry => {
    return (entry.type === 'clip' && subpathsBounds(entry.subpaths)) || [];
  });
  const own = dict.numbers('BBox', 4);
  if (own) {
    const [x0, y0, x1, y1] = own;
    const box = { x: Math.min(x0, x1), y: Math.min(y0, y1), w: Math.abs(x1 - x0), h: Math.abs(y1 - y0) };
    boxes.push(transformRectBounds(box, ctm));
  }
  if (!boxes.length) boxes.push(it.pageArea());
  return boxes.reduce<Rect | null>((area, box) => area && intersectRect(area, box), boxes[0]);
}

/** Returns the meshes for a fill with a mesh pattern; null for other fills. */
export function fillMeshes(
  it: PdfContentInterpreter,
  { fill, forceWhite }: PdfGraphicsState,
): MeshArtwork | null {
  const chosen = fill.pattern;
  if (!chosen || forceWhite || chosen.pattern instanceof PdfStream) return null;
  const { pattern, base } = chosen;
  if (pattern.num('PatternType') !== 2) return null;
  try {
    return meshesFromShading(it.doc, pattern.get('Shading'), multiplyMatrix(base, ownMatrix(pattern)));
  } catch {
    return null;
  }
}

/** Adds meshes as a single object. */
export function emitMeshes(
  it: PdfContentInterpreter,
  { meshes, picture }: MeshArtwork,
  { ca, bm }: PdfGraphicsState,
  wraps: readonly WrapEntry[],
): void {
  const look = { ...(ca < 1 && { opacity: ca }), ...(bm !== 'normal' && { blendMode: bm }) };
  if (picture) {
    const { matrix, width, height, data } = picture;
    const id = newId('img');
    it.images.push({ id, img: { kind: 'rgba', width, height, data } });
    it.out.push(it.out.add(createImage(id, width, height, matrix, look)), wraps);
  } else if (meshes.length === 1) it.out.push(it.out.add({ ...meshes[0], ...look }), wraps);
  else {
    it.out.beginGroup(wraps, { name: 'Mesh shading', keep: true, ...look });
    for (const mesh of meshes) it.out.push(it.out.add(mesh), wraps);
    it.out.endGroup();
  }
}
