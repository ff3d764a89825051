import { sameItems } from '../../../base/equal';
import { editablePath } from '../../../engines/type/layout/editable-path';
import { boundsVersion, sharedBounds } from '../../bounds/node-bounds';
import { transformedRectCorners } from '../../bounds/rects';
import type { Node } from '../../document/node';
import type { Editor } from '../../editor/editor';
import { multiplyMatrix } from '../../geometry/matrix';
import { drawBoundingBox } from '../bounding-box';
import { overlayPainters, type ThemeColors } from '../canvas-hooks';
import { newLayer } from '../offscreen-layers';
import { OverlayBatch } from '../overlay-batch';
import {
  boxOutline,
  drawNodeOutline,
  drawPathAnchors,
  type HighlightLeaf,
  highlightLeaves,
  layerColorOf,
  polygon,
  textOrigin,
} from '../selection-outlines';
import { drawAlignmentGuides, drawArtboardLabels, drawFeedback, drawGuides } from './canvas-marks';

/** Draws everything above the artwork that isn't part of it, in screen pixels. */
export function paintOverlay(context: CanvasRenderingContext2D, editor: Editor, colors: ThemeColors): void {
  drawArtboardLabels(context, editor, colors);
  drawGuides(context, editor, colors);
  drawHover(context, editor);
  if (editor.viewOptions.edges && !editor.textEdit && !editor.dragPreview) drawSelection(context, editor);
  drawSelectionBox(context, editor);
  for (const paint of overlayPainters) {
    context.save();
    paint(context, editor, colors);
    context.restore();
  }
  drawAlignmentGuides(context, editor, colors);
  for (const tool of editor.toolsInHand()) tool.drawOverlay(context, editor, colors);
  drawFeedback(context, editor);
}

/**
 * Maximum number of outlines for the object under the pointer. More would hide the artwork, so its bounding
 * box is drawn instead.
 */
const MOST_HOVERED = 500;

function drawHover(context: CanvasRenderingContext2D, editor: Editor): void {
  const { hover, doc, view, selection, prefs } = editor;
  const node = hover && !selection.has(hover) ? doc.get(hover) : undefined;
  if (!node || !prefs.get('alignmentGuideHighlight')) return;
  const outlines = editor.memo(`hover:${hover}`, () => {
    const leaves = highlightLeaves(doc, node);
    return leaves.length > MOST_HOVERED ? boxOutline(doc, node) : leaves;
  });
  for (const leaf of outlines) drawNodeOutline(context, doc, view, leaf, layerColorOf(editor, leaf.id), 1.5);
}

/** From this number of outlined objects on, the drawing of an unchanged selection is cached as a picture. */
const KEPT = 100;

interface KeptSelection {
  state: readonly unknown[];
  picture: HTMLCanvasElement | null;
}

const kept = new WeakMap<CanvasRenderingContext2D, KeptSelection>();

/** Draws the selection. A large one is drawn only once while the pointer moves over other objects. */
function drawSelection(context: CanvasRenderingContext2D, editor: Editor): void {
  const { doc, view, prefs } = editor;
  const mode = editor.toolsInHand().some(tool => tool.selectionMode === 'direct') ? 'direct' : 'object';
  if (selectionLeaves(editor, mode).leaves.length < KEPT) {
    kept.delete(context);
    drawSelectedArtwork(context, editor, mode);
    return;
  }
  const { width, height } = context.canvas;
  const look = [mode, prefs.get('anchorSize'), prefs.get('showMultiHandles'), width, height];
  const state = [editor.selectionChanges, doc.nodes.version, boundsVersion(), view.matrix, ...look];
  const known = kept.get(context);
  // During a drag each pass differs, so only cache what was already shown before.
  if (!known || !sameItems(known.state, state)) {
    kept.set(context, { state, picture: null });
    drawSelectedArtwork(context, editor, mode);
    return;
  }
  if (!known.picture) {
    const layer = newLayer(width, height);
    layer.context.setTransform(context.getTransform());
    drawSelectedArtwork(layer.context, editor, mode);
    known.picture = layer.canvas;
  }
  context.save();
  context.resetTransform();
  context.drawImage(known.picture, 0, 0);
  context.restore();
}

/**
 * Draws outlines, handles and anchors of the selection. Anchors are above the outlines, handles below both.
 */
function drawSelectedArtwork(
  context: CanvasRenderingContext2D,
  editor: Editor,
  mode: 'object' | 'direct',
): void {
  const { doc, view } = editor;
  const batch = new OverlayBatch();
  const anchorsOf = (node: Node | undefined, color: string) => {
    const path = mode === 'direct' || node?.type === 'path' ? editablePath(node) : null;
    if (path) drawPathAnchors(editor, path, color, mode, batch);
  };
  const { leaves, colors, boxes } = selectionLeaves(editor, mode);
  // With direct selection, handles may lie far outside their path.
  const { x, y, w, h } = view.visibleRect(mode === 'direct' ? Math.max(view.width, view.height) : 8);
  for (let i = 0, k = 0; i < leaves.length; i++, k += 4) {
    if (boxes[k] > x + w || boxes[k + 2] < x || boxes[k + 1] > y + h || boxes[k + 3] < y) continue;
    const leaf = leaves[i];
    const color = colors[i];
    if (leaf.type === 'path' || leaf.type === 'compound') batch.shape(leaf, color);
    else drawNodeOutline(context, doc, view, leaf, color);
    if (leaf.type === 'compound') for (const child of leaf.children) anchorsOf(doc.get(child), color);
    else if (leaf.type === 'text' && mode !== 'direct') {
      const origin = textOrigin(leaf);
      const at = view.toScreen(origin.x, origin.y);
      batch.anchor(at.x, at.y, color, true, 5);
    } else if (!leaf.standIn) anchorsOf(leaf, color);
  }
  for (const id of editor.anchors.keys())
    if (!editor.selection.has(id)) anchorsOf(doc.get(id), layerColorOf(editor, id));
  batch.flushHandles(context);
  batch.flushShapes(context, doc, view);
  batch.flushAnchors(context);
}

interface SelectionLeaves {
  leaves: HighlightLeaf[];
  colors: string[];
  /** Left, top, right and bottom of each leaf. */
  boxes: Float64Array;
}

/**
 * Returns the outlined objects of the selection. Cached, since finding thousands takes longer than drawing
 * the visible ones.
 */
function selectionLeaves(editor: Editor, mode: 'object' | 'direct'): SelectionLeaves {
  return editor.memo(`selection-leaves:${mode}`, () => findLeaves(editor, mode === 'direct'));
}

function findLeaves(editor: Editor, editable: boolean): SelectionLeaves {
  const { doc } = editor;
  const leaves: HighlightLeaf[] = [];
  const colors: string[] = [];
  for (const id of editor.selection) {
    const node = doc.get(id);
    if (!node || doc.isHidden(id)) continue;
    const color = layerColorOf(editor, id);
    for (const leaf of highlightLeaves(doc, node, editable)) {
      leaves.push(leaf);
      colors.push(color);
    }
  }
  const boxes = new Float64Array(4 * leaves.length);
  leaves.forEach((leaf, i) => {
    const box = sharedBounds(doc, leaf, 'geometric');
    if (box) boxes.set([box.x, box.y, box.x + box.w, box.y + box.h], 4 * i);
    else boxes.set([Infinity, Infinity, -Infinity, -Infinity], 4 * i);
  });
  return { leaves, colors, boxes };
}

/** Draws the bounding box of the selection with its handles, or only the moved box during a drag preview. */
function drawSelectionBox(context: CanvasRenderingContext2D, editor: Editor): void {
  const { dragPreview, view } = editor;
  if (!editor.selection.size) return;
  if (dragPreview) {
    const box = editor.selectionBounds(false);
    if (!box) return;
    const corners = transformedRectCorners(box, multiplyMatrix(view.matrix, dragPreview.matrix));
    context.strokeStyle = layerColorOf(editor, editor.topSelection()[0]);
    context.lineWidth = 1;
    context.setLineDash([]);
    context.beginPath();
    polygon(context, corners);
    context.stroke();
    return;
  }
  if (!editor.viewOptions.boundingBox || editor.textEdit) return;
  if (!editor.toolsInHand().some(tool => tool.showsBoundingBox)) return;
  const frame = editor.selectionFrame();
  if (frame) drawBoundingBox(context, editor, frame, layerColorOf(editor, editor.topSelection()[0]));
}
