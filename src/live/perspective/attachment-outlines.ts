/*
 * Outlines perspective art on the canvas in its projected shape, for the selection and for the
 * object under the pointer. Each selected id is resolved to its perspective group, whose generated
 * artwork is walked into subpaths, traced into one Path2D and cached by that artwork. Outlines and
 * anchors of the selection are gathered in one batch and drawn together, and the hovered group
 * follows in a second pass.
 */
import { getOrMake } from '../../base/get-or-make';
import { localBounds } from '../../core/bounds/node-bounds';
import { transformedRectCorners } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { makeAnchor } from '../../core/geometry/curves';
import type { Point, Subpath } from '../../core/geometry/types';
import { generateLive } from '../../core/live/generate-live';
import { OverlayBatch } from '../../core/render/overlay-batch';
import { drawPathAnchors, layerColorOf } from '../../core/render/selection-outlines';
import { tracedPath } from '../../core/render/trace-path';
import { isMesh, meshOutline } from '../../engines/mesh/mesh-node';
import { isWarpedImage } from '../envelope/warped-image';
import { type PerspectiveAttachment, perspectiveGroupOf } from './perspective-group';
import { seenPaths } from './plane-anchors';

/** For objects with more anchors than this, only outlines are drawn. */
const MOST_MARKS = 4000;

/** Draws the projected outlines of selected and hovered perspective art. */
export function drawAttachmentOutlines(context: CanvasRenderingContext2D, editor: Editor): void {
  const { doc, view, selection, hover, viewOptions, prefs } = editor;
  if (!viewOptions.edges || editor.textEdit) return;
  const batch = new OverlayBatch();
  const shown = new Set<string>();
  const mode = editor.toolsInHand().some(tool => tool.selectionMode === 'direct') ? 'direct' : 'object';
  for (const id of selection) {
    const group = perspectiveGroupOf(doc, id);
    if (!group || doc.isHidden(group.id)) continue;
    const color = layerColorOf(editor, group.id);
    // Several selected ids can lead to the same group, so its outline is added once, while the
    // anchors below are still added for each id.
    if (!shown.has(group.id)) batch.outline(outlinePath(doc, group), color);
    shown.add(group.id);
    const paths = seenPaths(doc, id);
    // The limit applies to one selected id, summed over its paths: two paths of 2500 anchors make
    // 5000, which exceeds 4000, so neither gets anchors, though the group's outline stays.
    const marks = paths.reduce((sum, { anchors }) => sum + anchors.length, 0);
    if (marks <= MOST_MARKS) for (const path of paths) drawPathAnchors(editor, path, color, mode, batch);
  }
  batch.flushHandles(context);
  batch.flushOutlines(context, view);
  batch.flushAnchors(context);
  const pointed = prefs.get('alignmentGuideHighlight') && hover && perspectiveGroupOf(doc, hover);
  // A group already outlined as selected isn't drawn again on hover.
  if (!pointed || shown.has(pointed.id) || doc.isHidden(pointed.id)) return;
  batch.outline(outlinePath(doc, pointed), layerColorOf(editor, pointed.id));
  batch.flushOutlines(context, view, 1.5);
}

/** Returns the projected outlines of a group. */
function projectedOutlines(doc: DocumentView, group: PerspectiveAttachment): Subpath[] {
  const { items, vdoc } = generateLive(doc, group);
  const outlines: Subpath[] = [];
  // Walks nested children depth first; a hidden node ends its branch, so nothing below it is
  // outlined.
  const collect = (node: Node | undefined): void => {
    if (!node || node.hidden) return;
    if (node.type === 'path') outlines.push(node);
    else if (node.type === 'text' || node.type === 'image')
      outlines.push(polygon(transformedRectCorners(localBounds(node), node.transform)));
    else if (isWarpedImage(node)) outlines.push({ anchors: node.outline, closed: true });
    else if (isMesh(node)) outlines.push({ anchors: meshOutline(node), closed: true });
    else {
      // The clipping path is the last child; only its outline is visible.
      const children = node.type === 'group' && node.clip ? node.children.slice(-1) : (node.children ?? []);
      // Child ids belong to the generated document, so they are looked up in `vdoc`, not in `doc`.
      for (const id of children) collect(vdoc.get(id));
    }
  };
  items.forEach(collect);
  return outlines;
}

/**
 * Keyed weakly by the generated artwork, so a path can be collected along with it.
 */
const paths = new WeakMap<object, Path2D>();

/** Cached until the generated artwork changes. */
function outlinePath(doc: DocumentView, group: PerspectiveAttachment): Path2D {
  const artwork = generateLive(doc, group);
  return getOrMake(paths, artwork, () => tracedPath(projectedOutlines(doc, group)));
}

function polygon(corners: readonly Point[]): Subpath {
  return { anchors: corners.map(({ x, y }) => makeAnchor(x, y)), closed: true };
}
