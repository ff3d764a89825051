import { UserError } from '../../base/user-error';
import { localBounds } from '../../core/bounds/node-bounds';
import { inflateRect, transformedRectCorners } from '../../core/bounds/rects';
import { createGroup } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { seenTogether } from '../../core/document/layer-look';
import type { ImageNode, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { makeAnchor } from '../../core/geometry/curves';
import { collectStyledSubpaths } from '../../core/live/styled-subpaths';
import {
  applyToUnchanged,
  type BuiltItem,
  groupItems,
  nodesFromSubpaths,
  snapshotRecords,
} from '../../editing/operations/results';
import { GeomOp, type GeomShape } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { wrappedNodes } from '../../type/wrap/text-wraps';
import type { RasterFormValues } from './raster-options-form';
import { artworkComplete, createPicture, renderArtwork, replaceArtwork, shownBounds } from './render-artwork';
import { inWholePixels } from './whole-pixels';

/**
 * Replaces nodes with a single image and returns its id. Selects it unless the selection has changed
 * meanwhile. Returns null without any changes if the nodes were edited while the image was created.
 */
export async function rasterizeNodes(
  editor: Pick<Editor, 'doc' | 'select' | 'selectionChanges'>,
  ids: readonly string[],
  options: RasterFormValues,
): Promise<string | null> {
  const { doc, selectionChanges } = editor;
  const { resolution: ppi, padding, clip } = options;
  const sorted = doc.sortByPaintOrder(ids);
  const nodes = sorted.flatMap(id => doc.get(id) ?? []);
  const snapshot = snapshotRecords(doc, nodes);
  const { picture, rect, outline } = await seenTogether(doc, sorted, async (doc, ids) => {
    await artworkComplete(doc, ids);
    const shown = shownBounds(doc, ids, ppi);
    if (!shown) throw new UserError('The selection shows nothing that could be rasterized.');
    const rect = inWholePixels(inflateRect(shown, padding), ppi);
    const picture = await renderArtwork(doc, ids, rect, { ...options, ppi });
    return { picture, rect, outline: clip ? await rasterizeClipPath(doc, ids) : null };
  });
  return applyToUnchanged(doc, snapshot, 'Rasterize', () => {
    const hasGoneOn = editor.selectionChanges !== selectionChanges;
    const image = createPicture(doc, picture, rect, 'Rasterized artwork');
    const look = keptLook(nodes, options);
    const made = outline
      ? groupItems([{ node: image, descendants: [] }, outline], { ...look, clip: true })
      : { node: { ...image, ...look }, descendants: [] };
    // Without the text wrap, text would be hidden beneath the image.
    const textWrap = wrappedNodes(doc, sorted).at(-1)?.textWrap;
    const id = replaceArtwork(doc, nodes, made);
    if (textWrap) doc.update(id, { textWrap });
    if (!hasGoneOn) editor.select([id]);
    return id;
  });
}

/** Returns the attributes that aren't part of the image: the name and the blend mode. */
function keptLook([first, ...others]: readonly Node[], { background }: RasterFormValues) {
  const { name, blendMode } = first;
  const isShared = background === 'transparent' && others.every(other => other.blendMode === blendMode);
  return { name: others.length ? '' : name, ...(isShared && blendMode && { blendMode }) };
}

/**
 * Returns the outline of everything that nodes show, as an invisible path. Returns null if it has no closed
 * part.
 */
async function rasterizeClipPath(doc: DocumentView, ids: readonly string[]): Promise<BuiltItem | null> {
  const shapes: GeomShape[] = collectStyledSubpaths(doc, createGroup([...ids])).map(entry => ({
    subpaths: entry.subpaths.filter(({ closed }) => closed),
    filled: true,
    evenodd: entry.fillRule === 'evenodd',
  }));
  for (const id of ids)
    doc.walk(node => {
      if (node.type === 'image' && !node.hidden) shapes.push(frameOf(node));
      return !node.hidden;
    }, id);
  const closed = shapes.filter(({ subpaths }) => subpaths.length);
  if (!closed.length) return null;
  const [united] = await runGeometry(GeomOp.UNITE, closed);
  return nodesFromSubpaths(united?.subpaths ?? [], { fill: null, stroke: null });
}

function frameOf(image: ImageNode): GeomShape {
  const corners = transformedRectCorners(localBounds(image), image.transform);
  return { subpaths: [{ anchors: corners.map(({ x, y }) => makeAnchor(x, y)), closed: true }], filled: true };
}
