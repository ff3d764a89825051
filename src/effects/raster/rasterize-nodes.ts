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
import { GeomOp, type GeomShape } from '../../engines/geometry/geometry-codec';
import {
  applyToUnchanged,
  type BuiltItem,
  groupItems,
  nodesFromSubpaths,
  snapshotRecords,
} from '../../engines/geometry/results';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { wrappedNodes } from '../../type/wrap/text-wraps';
import type { RasterFormValues } from './raster-options-form';
import { artworkComplete, createPicture, renderArtwork, replaceArtwork, shownBounds } from './render-artwork';
import { inWholePixels } from './whole-pixels';

/**
 * Replaces nodes by one picture of them, selects it unless something else was selected meanwhile, and answers its id. Answers null, and changes nothing, when somebody
 * edits them while the picture is made.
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
    // Text would else be hidden beneath the picture.
    const textWrap = wrappedNodes(doc, sorted).at(-1)?.textWrap;
    const id = replaceArtwork(doc, nodes, made);
    if (textWrap) doc.update(id, { textWrap });
    if (!hasGoneOn) editor.select([id]);
    return id;
  });
}

/** What a picture doesn't hold: the name, and how the artwork blends with what lies beneath it. */
function keptLook([first, ...others]: readonly Node[], { background }: RasterFormValues) {
  const { name, blendMode } = first;
  const isShared = background === 'transparent' && others.every(other => other.blendMode === blendMode);
  return { name: others.length ? '' : name, ...(isShared && blendMode && { blendMode }) };
}

/** The outline of all that nodes show, as a path without paint; null where no part of it is closed. */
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
