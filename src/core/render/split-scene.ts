import { isVirtualId } from '../document/ids';
import type { Editor } from '../editor/editor';
import type { Matrix } from '../geometry/types';
import type { PaintRange } from './draw-options';
import { dimsIsolation, drawIsolated, drawScene, drawVeil, type LeafChoice, type Scene } from './scene';
import type { ScratchBitmaps } from './scratch-bitmaps';

/** A stretch of the paint order that is drawn anew on every frame, while all else is kept as pictures. */
export type Stretch = PaintRange;

/** How a canvas shows its document: pictures of the artwork are good for one such state. */
export interface ShownState {
  matrix: Readonly<Matrix>;
  width: number;
  height: number;
  isolation: string | null;
}

export function shownState({ canvas }: CanvasRenderingContext2D, { view, isolation }: Editor): ShownState {
  return { matrix: [...view.matrix], width: canvas.width, height: canvas.height, isolation };
}

export function isSameState(a: ShownState, b: ShownState): boolean {
  return (
    a.width === b.width &&
    a.height === b.height &&
    a.isolation === b.isolation &&
    a.matrix.every((value, i) => Math.abs(value - b.matrix[i]) <= 1e-9)
  );
}

/** Pictures of the artwork below and above a stretch; while something is isolated, of its own leaves as well. */
export interface SplitScene {
  below: HTMLCanvasElement;
  above: HTMLCanvasElement;
  isolated: { below: HTMLCanvasElement; above: HTMLCanvasElement } | null;
}

/** Draws the pictures. `moving` leaves are in none of them. */
export function splitScene(
  scene: Scene,
  bitmaps: ScratchBitmaps,
  name: string,
  stretch: Stretch,
  moving: (id: string) => boolean = () => false,
): SplitScene {
  const { order, from, to } = stretch;
  const leavesBelow: LeafChoice = {
    leafFilter: id => (placeOf(order, id) ?? from) < from && !moving(id),
    paintRange: { order, from: 0, to: from },
  };
  const leavesAbove: LeafChoice = {
    leafFilter: id => (placeOf(order, id) ?? to) > to && !moving(id),
    paintRange: { order, from: to, to: Number.POSITIVE_INFINITY },
  };
  const below = bitmaps.get(`${name}below`);
  const above = bitmaps.get(`${name}above`);
  drawScene(below, scene, { background: true, leaves: leavesBelow });
  drawScene(above, scene, { borders: true, leaves: leavesAbove });
  if (!dimsIsolation(scene.editor)) return { below: below.canvas, above: above.canvas, isolated: null };
  const [isolatedBelow, isolatedAbove] = [leavesBelow, leavesAbove].map((leaves, i) => {
    const context = bitmaps.get(`${name}isolated-${i}`);
    context.reset();
    drawIsolated(context, scene, leaves);
    return context.canvas;
  });
  return {
    below: below.canvas,
    above: above.canvas,
    isolated: { below: isolatedBelow, above: isolatedAbove },
  };
}

/**
 * Puts a frame together in the order of a full pass: all artwork, then the veil, then the isolated object once more.
 * `drawStretch` draws what changes, either of all artwork or of the isolated object alone.
 */
export function composeSplitScene(
  context: CanvasRenderingContext2D,
  { below, above, isolated }: SplitScene,
  drawStretch: (isolated: boolean) => void,
): void {
  const picture = (bitmap: HTMLCanvasElement) => {
    context.resetTransform();
    context.drawImage(bitmap, 0, 0);
  };
  picture(below);
  drawStretch(false);
  picture(above);
  if (!isolated) return;
  drawVeil(context);
  picture(isolated.below);
  drawStretch(true);
  picture(isolated.above);
}

/** Draws the leaves of the stretch, new ones included, over what the context shows. */
export function drawStretchLeaves(
  context: CanvasRenderingContext2D,
  scene: Scene,
  { order, from, to }: Stretch,
  isolated: boolean,
  moving: (id: string) => boolean = () => false,
): void {
  const leaves: LeafChoice = {
    leafFilter: id => {
      const place = placeOf(order, id) ?? from;
      return place >= from && place <= to && !moving(id);
    },
    paintRange: { order, from, to },
  };
  if (isolated) drawIsolated(context, scene, leaves);
  else drawScene(context, scene, { keep: true, leaves });
}

/** Where a leaf is painted. A copy that a layer's appearance makes of an object stands where the object does. */
function placeOf(order: ReadonlyMap<string, number>, id: string): number | undefined {
  return order.get(id) ?? (isVirtualId(id) ? order.get(id.slice(0, id.indexOf('~'))) : undefined);
}
