import { sharedBounds } from '../core/bounds/node-bounds';
import { rectsIntersect } from '../core/bounds/rects';
import { childRecords, type DocumentView } from '../core/document/document-view';
import { leftOut } from '../core/document/edited-in-place';
import type { Node } from '../core/document/node';
import { isInstance, type SymbolInstance } from '../core/document/symbol-records';
import type { Editor } from '../core/editor/editor';
import { generateLive, type LiveResult } from '../core/live/generate-live';
import { nodePath } from '../core/render/node-path';
import { OverlayBatch } from '../core/render/overlay-batch';
import { boxOutline, layerColorOf, outlineLeaves } from '../core/render/selection-outlines';
import { editingSymbolId } from './editing/symbol-editing-mode';
import { artworkOfStandIn, sharedArtwork } from './model/shared-artwork';
import { symbolState } from './model/symbol-dependencies';
import { getSymbol } from './model/symbol-store';
import { activeSymbolParts, partNodesInInstance } from './parts/instance-parts';
import { instanceRegistrationPoint } from './place-instance';

/** If an object contains more instances, none is outlined, because a partial outline would be misleading. */
const MOST_OUTLINED = 300;
/** If more objects are selected, only their frame is drawn. */
const MOST_SELECTED = 200;
/**
 * For instances with more nodes, only the bounding box is outlined. Otherwise, the outlines would hide the
 * artwork.
 */
const MOST_HOVERED_PARTS = 500;
const MOST_SELECTED_PARTS = 5000;
const GUIDE_COLOR = '#8a4dff';

/** Draws the outlines and registration points of instances, their selected parts and the 9-slice guides. */
export function paintSymbolOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
  const { doc, hover, selection, viewOptions, prefs } = editor;
  const hovered = hover && !selection.has(hover) && !leftOut(doc).has(hover) ? doc.get(hover) : undefined;
  if (hovered && prefs.get('alignmentGuideHighlight'))
    outline(context, editor, instancesUnder(doc, hovered), 1.5, MOST_HOVERED_PARTS);
  const showsSelection = viewOptions.edges && selection.size < MOST_SELECTED;
  const selected = showsSelection ? editor.selectedNodes().filter(({ id }) => !doc.isHidden(id)) : [];
  const instances = selected.flatMap(node => instancesUnder(doc, node));
  outline(context, editor, instances, 1, MOST_SELECTED_PARTS);
  outlineParts(context, editor);
  const shown = new Set<Node>(instances);
  for (const node of selected)
    if (isInstance(node) && shown.has(node)) markRegistrationPoint(context, editor, node);
  drawSliceGuides(context, editor);
}

/** Returns the instances in a node, if they are displayed in their actual position. */
function instancesUnder(doc: DocumentView, node: Node): SymbolInstance[] {
  const instances = outlineLeaves(doc, node).filter(isInstance);
  return instances.length > MOST_OUTLINED ? [] : instances;
}

function outline(
  context: CanvasRenderingContext2D,
  editor: Editor,
  instances: readonly SymbolInstance[],
  width: number,
  mostParts: number,
): void {
  if (!instances.length) return;
  const { doc, view } = editor;
  const seen = view.visibleRect(width);
  const batch = new OverlayBatch();
  for (const instance of instances) {
    const bounds = sharedBounds(doc, instance, 'geometric');
    if (!bounds || !rectsIntersect(bounds, seen)) continue;
    const color = layerColorOf(editor, instance.id);
    const isRich = symbolState(doc, instance.symbol).size > mostParts;
    const shared = isRich ? null : sharedOutline(doc, instance);
    if (shared) batch.outline(shared, color);
    else addOutlines(doc, isRich ? boxOutline(doc, instance) : [instance], color, batch);
  }
  batch.flushOutlines(context, view, width);
}

const outlines = new WeakMap<LiveResult, Path2D>();

/**
 * Returns the outlines of shared artwork at the position of an instance, or null if the instance has its own
 * artwork.
 */
function sharedOutline(doc: DocumentView, instance: SymbolInstance): Path2D | null {
  const shared = sharedArtwork(doc, instance);
  if (!shared) return null;
  const artwork = artworkOfStandIn(shared);
  let whole = outlines.get(artwork);
  if (!whole) {
    outlines.set(artwork, (whole = new Path2D()));
    for (const path of outlinesOf(artwork.vdoc, artwork.items)) whole.addPath(path);
  }
  const placed = new Path2D();
  placed.addPath(whole, new DOMMatrix([...shared.matrix]));
  return placed;
}

function addOutlines(doc: DocumentView, nodes: readonly Node[], color: string, batch: OverlayBatch): void {
  for (const path of outlinesOf(doc, nodes)) batch.outline(path, color);
}

/** Returns the outlines of artwork, including nested instances. */
function outlinesOf(doc: DocumentView, nodes: readonly Node[]): Path2D[] {
  return nodes.flatMap(node => {
    if (node.hidden) return [];
    if (isInstance(node)) {
      const { items, vdoc } = generateLive(doc, node);
      return outlinesOf(vdoc, items);
    }
    if (node.type === 'group') return outlinesOf(doc, childRecords(doc, node));
    return ((node.type === 'path' || node.type === 'compound') && nodePath(doc, node)) || [];
  });
}

function outlineParts(context: CanvasRenderingContext2D, editor: Editor): void {
  const active = activeSymbolParts(editor);
  if (!active) return;
  const { nodes, vdoc } = partNodesInInstance(editor.doc, active.inst, active.parts);
  const batch = new OverlayBatch();
  addOutlines(vdoc, nodes, layerColorOf(editor, active.inst.id), batch);
  batch.flushOutlines(context, editor.view, 2);
}

function markRegistrationPoint(
  context: CanvasRenderingContext2D,
  editor: Editor,
  instance: SymbolInstance,
): void {
  const at = instanceRegistrationPoint(editor.doc, instance);
  const { x, y } = editor.view.toScreen(at.x, at.y);
  const [cx, cy] = [Math.round(x) + 0.5, Math.round(y) + 0.5];
  context.strokeStyle = layerColorOf(editor, instance.id);
  context.lineWidth = 1;
  context.setLineDash([]);
  context.beginPath();
  context.moveTo(cx - 5, cy);
  context.lineTo(cx + 5, cy);
  context.moveTo(cx, cy - 5);
  context.lineTo(cx, cy + 5);
  context.stroke();
}

function drawSliceGuides(context: CanvasRenderingContext2D, editor: Editor): void {
  const { doc, view } = editor;
  const slice = getSymbol(doc, editingSymbolId(editor))?.symbolDef.slice9;
  if (!slice) return;
  const seen = view.visibleRect();
  const line = (x0: number, y0: number, x1: number, y1: number): void => {
    const [from, to] = [view.toScreen(x0, y0), view.toScreen(x1, y1)];
    // Only horizontal and vertical lines are aligned to pixels, not those of a rotated view.
    const crisp = (value: number, other: number) =>
      Math.abs(value - other) < 1e-6 ? Math.round(value) + 0.5 : value;
    context.moveTo(crisp(from.x, to.x), crisp(from.y, to.y));
    context.lineTo(crisp(to.x, from.x), crisp(to.y, from.y));
  };
  context.strokeStyle = GUIDE_COLOR;
  context.lineWidth = 1;
  context.setLineDash([4, 3]);
  context.beginPath();
  for (const x of [slice.x, slice.x + slice.w]) line(x, seen.y, x, seen.y + seen.h);
  for (const y of [slice.y, slice.y + slice.h]) line(seen.x, y, seen.x + seen.w, y);
  context.stroke();
}
