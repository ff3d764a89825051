import { commonRect, inflateRect, transformRectBounds } from '../../bounds/rects';
import type { RootRecord } from '../../document/node';
import { invertMatrix } from '../../geometry/matrix';
import type { Point, Rect } from '../../geometry/types';
import { lookAgain, unwatch, watchDamage } from '../child-table';
import type { Damage } from '../damage';
import { drawPart } from '../device-rect';
import type { ScratchBitmaps } from '../scratch-bitmaps';
import { deviceMatrix, type Scene } from './scene';
import { isSameState, type ShownState, shownState } from './split-scene';

/**
 * The last full pass over a document: what it drew, and where the document looks different since. Whatever comes next
 * has to draw only there.
 */
export interface PatchedScene {
  shown: ShownState;
  root: RootRecord;
  skip: Scene['skip'];
  damage: Damage;
  /** What it drew, once the canvas shows something else. */
  picture: HTMLCanvasElement | null;
}

/** To be called when the canvas shows the document as it is. */
export function patchable(
  context: CanvasRenderingContext2D,
  scene: Pick<Scene, 'editor' | 'skip'>,
): PatchedScene {
  const { editor, skip } = scene;
  const { doc } = editor;
  return {
    shown: shownState(context, editor),
    root: doc.root,
    skip,
    damage: watchDamage(doc),
    picture: null,
  };
}

export function forgetPatches(
  { editor: { doc } }: Pick<Scene, 'editor'>,
  patched: PatchedScene | null,
): void {
  if (patched) unwatch(doc, patched.damage);
}

/** To be called before the canvas shows anything else for a while, such as the frames of a drag. */
export function keepPicture(patched: PatchedScene, art: HTMLCanvasElement, bitmaps: ScratchBitmaps): void {
  if (patched.picture) return;
  const context = bitmaps.get('patched');
  context.globalCompositeOperation = 'copy';
  context.drawImage(art, 0, 0);
  patched.picture = context.canvas;
}

/**
 * By how many whole pixels the artwork has moved on the canvas since the last pass, while the view was panned; null when more
 * than that has changed about the view.
 */
export function shiftSince({ shown }: PatchedScene, now: ShownState, dpr: number): Point | null {
  const [x, y] = [4, 5].map(i => dpr * (now.matrix[i] - shown.matrix[i]));
  const shift = { x: Math.round(x), y: Math.round(y) };
  const [a, b, c, d] = now.matrix;
  const isPanned = isSameState(shown, { ...now, matrix: [a, b, c, d, shown.matrix[4], shown.matrix[5]] });
  return isPanned && Math.abs(x - shift.x) < 1e-6 && Math.abs(y - shift.y) < 1e-6 ? shift : null;
}

/** The strips that come into sight where a canvas's picture is moved. */
export function exposedStrips({ width, height }: HTMLCanvasElement, { x, y }: Point): Rect[] {
  const [w, h] = [Math.min(Math.abs(x), width), Math.min(Math.abs(y), height)];
  const strips = [
    { x: x > 0 ? 0 : width - w, y: 0, w, h: height },
    { x: x > 0 ? w : 0, y: y > 0 ? 0 : height - h, w: width - w, h },
  ];
  return strips.filter(strip => strip.w && strip.h);
}

/** The parts of the canvas in which the document looks different, in whole pixels; null when that isn't known. */
export function changedParts(
  context: CanvasRenderingContext2D,
  scene: Pick<Scene, 'editor' | 'skip'>,
  patched: PatchedScene,
): Rect[] | null {
  const { root, skip, damage } = patched;
  const { editor } = scene;
  // Child tables say nothing of what a hidden layer holds, which is shown all the same while it is isolated.
  if (editor.isolation && editor.doc.isHidden(editor.isolation)) return null;
  if (editor.doc.root !== root || !isSameSet(scene.skip, skip)) return null;
  const shift = shiftSince(patched, shownState(context, editor), editor.view.dpr);
  if (!shift) return null;
  lookAgain(editor.doc);
  if (damage.isEverywhere) return null;
  const device = deviceMatrix(editor);
  const { canvas } = context;
  const whole = { x: 0, y: 0, w: canvas.width, h: canvas.height };
  const changed = damage.rects().flatMap(rect => {
    const { x, y, w, h } = inflateRect(transformRectBounds(rect, device), 2);
    const [left, top] = [Math.floor(x), Math.floor(y)];
    const pixels = { x: left, y: top, w: Math.ceil(x + w) - left, h: Math.ceil(y + h) - top };
    return commonRect(pixels, whole) ?? [];
  });
  return [...exposedStrips(canvas, shift), ...changed];
}

function isSameSet(a: Scene['skip'], b: Scene['skip']): boolean {
  return a === b || (a?.size === b?.size && [...(a ?? [])].every(id => b?.has(id)));
}

/** The share of the canvas that parts take. */
export function shareOf({ width, height }: HTMLCanvasElement, parts: readonly Rect[]): number {
  return parts.reduce((sum, { w, h }) => sum + w * h, 0) / (width * height);
}

/** Draws the changed parts anew; all else stays as the last full pass drew it. */
export function drawPatches(
  context: CanvasRenderingContext2D,
  scene: Scene,
  patched: PatchedScene,
  parts: readonly Rect[],
  draw: (context: CanvasRenderingContext2D, scene: Scene) => void,
): void {
  const shown = shownState(context, scene.editor);
  const { x, y } = shiftSince(patched, shown, scene.editor.view.dpr)!;
  if (patched.picture || x || y) {
    context.save();
    context.resetTransform();
    context.globalCompositeOperation = 'copy';
    context.drawImage(patched.picture ?? context.canvas, x, y);
    context.restore();
  }
  const toDocument = invertMatrix(deviceMatrix(scene.editor));
  for (const part of parts) {
    const viewRect = transformRectBounds(part, toDocument);
    drawPart(context, part, () => draw(context, { ...scene, viewRect }));
  }
  patched.shown = shown;
  patched.picture = null;
  patched.damage.clear();
}
