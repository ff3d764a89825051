import { sameItems } from '../../../base/equal';
import { inflateRect, intersectRect, transformRectBounds } from '../../bounds/rects';
import { invertMatrix } from '../../geometry/matrix';
import type { Point, Rect } from '../../geometry/types';
import { lookAgain, unwatch, watchDamage } from '../child-table';
import type { Damage } from '../damage';
import { drawPart } from '../device-rect';
import { deviceMatrix, type Scene } from './scene';

/**
 * The last finished drawing of a document, and where the document has changed since. The next pass only has
 * to draw there, and what has come into sight.
 */
export interface PatchedScene {
  /** What the whole drawing depends on, apart from the nodes. */
  basis: readonly unknown[];
  /** Where the document's origin is on the canvas. */
  origin: Point;
  damage: Damage;
  /** A copy of the drawing, once the canvas shows something else. */
  picture: HTMLCanvasElement | null;
}

type ShownDocument = Pick<Scene, 'editor' | 'skip'>;

/** Must be called when the canvas shows the current document. */
export function patchable({ canvas }: CanvasRenderingContext2D, scene: ShownDocument): PatchedScene {
  const damage = watchDamage(scene.editor.doc);
  return { basis: basisOf(canvas, scene), origin: originOn(scene), damage, picture: null };
}

function basisOf({ width, height }: HTMLCanvasElement, { editor, skip }: ShownDocument): unknown[] {
  const { doc, isolation } = editor;
  return [doc.root, isolation, width, height, ...deviceMatrix(editor).slice(0, 4), ...(skip ?? [])];
}

function originOn({ editor }: ShownDocument): Point {
  const [, , , , x, y] = deviceMatrix(editor);
  return { x, y };
}

export function forgetPatches({ editor }: Pick<Scene, 'editor'>, patched: PatchedScene | null): void {
  if (patched) unwatch(editor.doc, patched.damage);
}

/** Returns by how many pixels a pan has moved the artwork since the last pass. */
function shiftSince({ origin }: PatchedScene, scene: ShownDocument): Point {
  const { x, y } = originOn(scene);
  return { x: x - origin.x, y: y - origin.y };
}

/** Returns the strips that become visible when the picture on a canvas is moved. */
function exposedStrips({ width, height }: HTMLCanvasElement, { x, y }: Point): Rect[] {
  const [w, h] = [Math.min(Math.abs(x), width), Math.min(Math.abs(y), height)];
  const strips = [
    { x: x > 0 ? 0 : width - w, y: 0, w, h: height },
    { x: x > 0 ? w : 0, y: y > 0 ? 0 : height - h, w: width - w, h },
  ];
  return strips.filter(strip => strip.w && strip.h);
}

/**
 * Returns the parts of the canvas that the last finished drawing lacks, in whole pixels, or null if that is
 * unknown.
 */
export function changedParts(
  { canvas }: CanvasRenderingContext2D,
  scene: ShownDocument,
  patched: PatchedScene,
): Rect[] | null {
  const { editor } = scene;
  const { damage } = patched;
  // Child tables ignore the contents of hidden layers, but isolating one shows them.
  if (editor.isolation && editor.doc.isHidden(editor.isolation)) return null;
  if (!sameItems(patched.basis, basisOf(canvas, scene))) return null;
  const shift = shiftSince(patched, scene);
  const [x, y] = [Math.round(shift.x), Math.round(shift.y)];
  if (Math.hypot(shift.x - x, shift.y - y) > 1e-6) return null;
  lookAgain(editor.doc);
  if (damage.isEverywhere) return null;
  const device = deviceMatrix(editor);
  const whole = { x: 0, y: 0, w: canvas.width, h: canvas.height };
  const changed = damage.rects().flatMap(rect => {
    const { x, y, w, h } = inflateRect(transformRectBounds(rect, device), 2);
    const [left, top] = [Math.floor(x), Math.floor(y)];
    const pixels = { x: left, y: top, w: Math.ceil(x + w) - left, h: Math.ceil(y + h) - top };
    return intersectRect(pixels, whole) ?? [];
  });
  return [...exposedStrips(canvas, { x, y }), ...changed];
}

/** Returns the share of the canvas that is covered by the parts. */
export function shareOf({ width, height }: HTMLCanvasElement, parts: readonly Rect[]): number {
  return parts.reduce((sum, { w, h }) => sum + w * h, 0) / (width * height);
}

/** Completes the last finished drawing by drawing the parts that it lacks. */
export function drawPatches(
  context: CanvasRenderingContext2D,
  scene: Scene,
  patched: PatchedScene,
  parts: readonly Rect[],
  draw: (context: CanvasRenderingContext2D, scene: Scene) => void,
): void {
  const { x, y } = shiftSince(patched, scene);
  if (patched.picture || x || y) {
    context.save();
    context.resetTransform();
    context.globalCompositeOperation = 'copy';
    context.drawImage(patched.picture ?? context.canvas, Math.round(x), Math.round(y));
    context.restore();
  }
  const toDocument = invertMatrix(deviceMatrix(scene.editor));
  for (const part of parts) {
    const viewRect = transformRectBounds(part, toDocument);
    drawPart(context, part, () => draw(context, { ...scene, viewRect }));
  }
  startAnew(patched, scene);
}

/** Must be called when the drawing shows the current document again. */
export function startAnew(patched: PatchedScene, scene: ShownDocument): void {
  patched.origin = originOn(scene);
  patched.picture = null;
  patched.damage.clear();
}
