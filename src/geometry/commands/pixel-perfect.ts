/*
 * Moves paths so that their edges fall on pixel boundaries, or on pixel centers for centered
 * strokes of odd width. The selection command opens one transaction, walks down through layers and
 * plain groups, and aligns each unlocked path or compound path found there. Upright live
 * rectangles are rebuilt with whole sizes, other live shapes except lines are only shifted, and
 * the rest are snapped anchor by anchor.
 */
import { geometricBounds } from '../../core/bounds/node-bounds';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { isPathOrCompound } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import { childRecords } from '../../core/document/document-view';
import type { Node, NodePatch, PathNode } from '../../core/document/node';
import { translateMatrix } from '../../core/geometry/matrix';
import { liveShapeOutline } from '../../core/geometry/shapes';
import type { Anchor, RectShape } from '../../core/geometry/types';
import { offsetAnchor } from '../../editing/gestures/anchor-handles';
import type { PathItem } from '../../editing/operations/engine-shapes';
import type { App } from '../../shell/app/app';

/** Aligns the selected paths to the pixel grid, so that their edges are sharp on screen. */
export function makeSelectionPixelPerfect(app: App): void {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  // Ids come back even for paths that were aligned already, so the notice appears only if nothing
  // in the selection qualified.
  const done = doc.transact('Make Pixel Perfect', () => makePixelPerfect(doc, editor.topSelection()));
  if (!done.length) app.notify('Select paths to align to the pixel grid.');
}

/** Aligns paths to the pixel grid and returns their ids. Must run inside a transaction. */
export function makePixelPerfect(doc: Document, ids: readonly string[]): string[] {
  return ids.flatMap(id => {
    const node = doc.get(id);
    // A locked layer or group is skipped along with everything inside it.
    if (!node || node.locked) return [];
    if (node.type === 'layer' || (node.type === 'group' && !node.live))
      return makePixelPerfect(doc, node.children);
    if (!isPathOrCompound(node)) return [];
    alignToPixels(doc, node);
    return id;
  });
}

function alignToPixels(doc: Document, node: PathItem): void {
  const { stroke, strokeWidth = 0, strokeAlign = 'center' } = node;
  // A visible stroke never rounds down to nothing: 0.3 becomes 1. Zero means that there is no
  // stroke to align.
  const width = stroke && strokeWidth > 0 ? Math.max(1, Math.round(strokeWidth)) : 0;
  // A line with an odd width is centered on a pixel.
  const half = width % 2 === 1 && strokeAlign === 'center';
  const shape = node.type === 'path' ? node.shape : undefined;
  if (shape?.kind === 'rect' && !shape.angle) {
    const aligned = alignedRect(shape, half);
    doc.update(node.id, { shape: aligned, anchors: liveShapeOutline(aligned)! } as NodePatch);
  } else if (shape && shape.kind !== 'line') {
    // Turned rectangles come here too. Moving the whole shape keeps its size and live parameters,
    // so only the left and top of its bounds are sure to reach the grid.
    const bounds = geometricBounds(doc, node);
    if (bounds) {
      const [dx, dy] = [bounds.x, bounds.y].map(at => snapToPixel(at, half) - at);
      transformNodes(doc, [node.id], translateMatrix(dx, dy));
    }
  } else {
    // A live line loses its shape below, since its stored end points would no longer match the
    // snapped anchors.
    const paths = node.type === 'path' ? [node] : childRecords(doc, node).filter(isPath);
    for (const { id, anchors } of paths)
      doc.update(id, {
        anchors: snapAnchorsToPixels(anchors, half),
        ...(shape && { shape: undefined }),
      } as NodePatch);
  }
  if (width) doc.update(node.id, { strokeWidth: width });
}

const isPath = (node: Node): node is PathNode => node.type === 'path';

function snapToPixel(value: number, half: boolean): number {
  // With `half`, 10.3 and 10.9 both go to 10.5, the center of their pixel; otherwise they go to 10
  // and 11.
  return half ? Math.floor(value) + 0.5 : Math.round(value);
}

/**
 * The left and top edges are snapped first and the center follows from the rounded size, so the
 * opposite edges land on the grid as well. Without `half`, cx 20 and w 19.4 have their left edge
 * at 10.3, which becomes 10, and the result is w 19 and cx 19.5.
 */
function alignedRect(shape: RectShape, half: boolean): RectShape {
  const [w, h] = [shape.w, shape.h].map(side => Math.max(1, Math.round(side)));
  return {
    ...shape,
    w,
    h,
    cx: snapToPixel(shape.cx - shape.w / 2, half) + w / 2,
    cy: snapToPixel(shape.cy - shape.h / 2, half) + h / 2,
  };
}

function snapAnchorsToPixels(anchors: readonly Anchor[], half: boolean): Anchor[] {
  return anchors.map(anchor => {
    const { x, y } = anchor;
    return offsetAnchor(anchor, snapToPixel(x, half) - x, snapToPixel(y, half) - y);
  });
}
