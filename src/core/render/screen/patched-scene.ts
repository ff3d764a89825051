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
 * The last full drawing of a document, and where the document has changed since. The next pass only has to
 * draw there.
 */
export interface PatchedScene {
  shown: ShownState;
  root: RootRecord;
  skip: Scene['skip'];
  damage: Damage;
  /** A copy of the drawing, once the canvas shows something else. */
  picture: HTMLCanvasElement | null;
}

/** Must be called when the canvas shows the current document. */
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

/** Must be called before the canvas temporarily shows something else, such as the frames of a drag. */
export function keepPicture(patched: PatchedScene, art: HTMLCanvasElement, bitmaps: ScratchBitmaps): void {
  if (patched.picture) return;
  const context = bitmaps.get('patched');
  context.globalCompositeOperation = 'copy';
  context.drawImage(art, 0, 0);
  patched.picture = context.canvas;
}

/**
 * Returns by how many whole pixels a pan has moved the artwork since the last pass. Returns null if the view
 * has changed in another way.
 */
export function shiftSince({ shown }: PatchedScene, now: ShownState, dpr: number): Point | null {
  const [x, y] = [4, 5].map(i => dpr * (now.matrix[i] - shown.matrix[i]));
  const shift = { x: Math.round(x), y: Math.round(y) };
  const [a, b, c, d] = now.matrix;
  const isPanned = isSameState(shown, { ...now, matrix: [a, b, c, d, shown.matrix[4], shown.matrix[5]] });
  return isPanned && Math.abs(x - shift.x) < 1e-6 && Math.abs(y - shift.y) < 1e-6 ? shift : null;
}

/** Returns the strips that become visible when the picture on a canvas is moved. */
export function exposedStrips({ width, height }: HTMLCanvasElement, { x, y }: Point): Rect[] {
  const [w, h] = [Math.min(Math.abs(x), width), Math.min(Math.abs(y), height)];
  const strips = [
    { x: x > 0 ? 0 : width - w, y: 0, w, h: height },
    { x: x > 0 ? w : 0, y: y > 0 ? 0 : height - h, w: width - w, h },
  ];
  return strips.filter(strip => strip.w && strip.h);
}

/**
 * Returns the parts of the canvas where the document looks different, in whole pixels, or null if that is
 * unknown.
 */
export function changedParts(
  context: CanvasRenderingContext2D,
  scene: Pick<Scene, 'editor' | 'skip'>,
  patched: PatchedScene,
): Rect[] | null {
  const { root, skip, damage } = patched;
  const { editor } = scene;
  // Child tables ignore the contents of hidden layers, but isolating one shows them.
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

/** Returns the share of the canvas that is covered by the parts. */
export function shareOf({ width, height }: HTMLCanvasElement, parts: readonly Rect[]): number {
  return parts.reduce((sum, { w, h }) => sum + w * h, 0) / (width * height);
}

/** Redraws the changed parts. Everything else stays as the last full pass has drawn it. */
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
