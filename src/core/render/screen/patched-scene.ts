import { sharedBounds } from '../../bounds/node-bounds';
import { inflateRect, transformRectBounds, unionRect } from '../../bounds/rects';
import type { Document } from '../../document/document';
import type { Transaction } from '../../document/history';
import type { Node } from '../../document/node';
import { changedFieldNames } from '../../document/record-fields';
import { invertMatrix } from '../../geometry/matrix';
import type { Rect } from '../../geometry/types';
import { carries, isComposited } from '../blended-artwork';
import { dependentsOf } from '../child-table';
import { drawPart } from '../device-rect';
import type { ScratchBitmaps } from '../scratch-bitmaps';
import { deviceMatrix, type Scene } from './scene';
import { isSameState, type ShownState, shownState } from './split-scene';

/** A picture of a document in which a brush changes other objects on every frame. */
export interface PatchedScene {
  transaction: Transaction;
  shown: ShownState;
  /** The changed nodes as the picture shows them. */
  seen: Map<string, Node | undefined>;
  picture: CanvasRenderingContext2D;
}

/** With more of the canvas to draw anew, keeping the rest costs more than it saves. */
const LARGEST_SHARE = 0.3;

/**
 * Draws a frame of a transaction that goes on to further objects: only the part of the canvas in which something has
 * changed is drawn anew. Answers what the next frame needs, or null when the change may show elsewhere, or nearly
 * everywhere.
 */
export function drawPatches(
  context: CanvasRenderingContext2D,
  scene: Scene,
  bitmaps: ScratchBitmaps,
  known: PatchedScene | null,
  draw: (context: CanvasRenderingContext2D, scene: Scene) => void,
): PatchedScene | null {
  const { editor } = scene;
  const { doc } = editor;
  const transaction = doc.tx;
  if (!transaction) return null;
  const shown = shownState(context, editor);
  const stands = known?.transaction === transaction && isSameState(known.shown, shown);
  const patched = stands ? known : { transaction, shown, seen: new Map(), picture: bitmaps.get('patched') };
  const changed = [...transaction.changed].filter(
    id => !patched.seen.has(id) || patched.seen.get(id) !== doc.get(id),
  );
  if (stands) {
    const area = changedArea(doc, patched, changed);
    if (area === undefined) return null;
    if (area && !drawArea(patched.picture, scene, area, draw)) return null;
  } else {
    if (changedArea(doc, patched, changed) === undefined) return null;
    draw(patched.picture, scene);
  }
  for (const id of changed) patched.seen.set(id, doc.get(id));
  context.save();
  context.resetTransform();
  context.globalCompositeOperation = 'copy';
  context.drawImage(patched.picture.canvas, 0, 0);
  context.restore();
  return patched;
}

/** The document rectangle in which nodes look different; undefined when that isn't known, null for nowhere. */
function changedArea(
  doc: Document,
  { transaction, seen }: PatchedScene,
  changed: readonly string[],
): Rect | null | undefined {
  if (dependentsOf(doc, new Set(changed)).length) return undefined;
  const parents = new Set<string>();
  let area: Rect | null = null;
  for (const id of changed) {
    const before = seen.has(id) ? seen.get(id) : transaction.before.get(id);
    const now = doc.get(id);
    if (now?.children ?? before?.children) {
      // What comes, goes or moves in a container is told by itself.
      if (before && now && changedFieldNames(before, now).every(name => name === 'children')) continue;
      return undefined;
    }
    for (const node of [before, now]) {
      if (!node) continue;
      if (['threadNext', 'threadPrev', 'textWrap'].some(field => carries(node, field))) return undefined;
      if (node.parent) parents.add(node.parent);
      area = unionRect(area, sharedBounds(doc, node, 'painted'));
    }
  }
  return [...parents].every(id => showsChangesInPlace(doc, id)) ? area : undefined;
}

/** Whether a change of a child shows where the child is, and nowhere else. */
function showsChangesInPlace(doc: Document, id: string): boolean {
  for (let node = doc.get(id) ?? null; node && node.type !== 'root'; node = doc.parentOf(node.id))
    if ((node.type !== 'group' && node.type !== 'layer') || isComposited(node) || carries(node, 'textWrap'))
      return false;
  return true;
}

/** Draws a part of the picture anew; answers false, having drawn nothing, for a large one. */
function drawArea(
  picture: CanvasRenderingContext2D,
  scene: Scene,
  area: Rect,
  draw: (context: CanvasRenderingContext2D, scene: Scene) => void,
): boolean {
  const device = deviceMatrix(scene.editor);
  const { width, height } = picture.canvas;
  const { x, y, w, h } = inflateRect(transformRectBounds(area, device), 2);
  const [left, top] = [Math.max(0, Math.floor(x)), Math.max(0, Math.floor(y))];
  const part = {
    x: left,
    y: top,
    w: Math.min(width, Math.ceil(x + w)) - left,
    h: Math.min(height, Math.ceil(y + h)) - top,
  };
  if (part.w <= 0 || part.h <= 0) return true;
  if (part.w * part.h > LARGEST_SHARE * width * height) return false;
  const viewRect = transformRectBounds(part, invertMatrix(device));
  drawPart(picture, part, () => draw(picture, { ...scene, viewRect }));
  return true;
}
