import type { Document } from '../../document/document';
import { originOf } from '../../document/ids';
import { changedFieldNames } from '../../document/record-fields';
import type { Editor } from '../../editor/editor';
import type { Matrix } from '../../geometry/types';
import { lastBlending } from '../blended-artwork';
import type { PaintRange } from '../draw-options';
import type { ScratchBitmaps } from '../scratch-bitmaps';
import { dimsIsolation, drawIsolated, drawScene, drawVeil, type LeafChoice, type Scene } from './scene';

/** A range of the paint order that is redrawn in each frame, while everything else is kept as pictures. */
export type Stretch = PaintRange;

/** How a canvas shows its document. Pictures of the artwork are only valid for one such state. */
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

/** Pictures of the artwork below and above a stretch. */
export interface SplitScene {
  below: HTMLCanvasElement;
  above: HTMLCanvasElement;
  /** The pictures don't include the artboards, since these change, too. */
  bare: boolean;
}

/** What the pictures leave out. */
export interface SplitOptions {
  /** Leaves that no picture includes. */
  moving?: (id: string) => boolean;
  bare?: boolean;
}

/** Document settings that no artwork depends on. */
export const groundFields = new Set<string>(['artboards', 'guides']);

/** Whether the open transaction changes no document settings but artboards, guides and the like. */
export function changesOnlyGround({ tx, root }: Document): boolean {
  const before = tx?.before.get('root');
  return !!before && before !== root && changedFieldNames(before, root).every(name => groundFields.has(name));
}

/**
 * Extends a stretch for changing artboards: artwork that blends with what is below it also blends with the
 * artboards.
 */
export function stretchOnArtboards(doc: Document, stretch: Stretch): Stretch {
  const blending = lastBlending(doc, stretch.order, -1);
  return blending < 0 ? stretch : { ...stretch, from: 0, to: Math.max(stretch.to, blending) };
}

/**
 * Draws the pictures. With isolation, the stretch is inside the isolated object, and everything around it is
 * already dimmed in the picture below.
 */
export function splitScene(
  scene: Scene,
  bitmaps: ScratchBitmaps,
  name: string,
  stretch: Stretch,
  { moving = () => false, bare = false }: SplitOptions,
): SplitScene {
  const { order, from, to } = stretch;
  // New artwork is drawn with the stretch, as is what a layer paints of symbols. If the stretch is empty,
  // both go below.
  const elsewhere = Math.min(from, to);
  const leavesBelow: LeafChoice = {
    leafFilter: id => (placeOf(order, id) ?? elsewhere) < from && !moving(id),
    paintRange: { order, from: 0, to: from },
  };
  const leavesAbove: LeafChoice = {
    leafFilter: id => (placeOf(order, id) ?? to) > to && !moving(id),
    paintRange: { order, from: to, to: Number.POSITIVE_INFINITY },
  };
  const below = bitmaps.get(`${name}below`);
  const above = bitmaps.get(`${name}above`);
  if (dimsIsolation(scene.editor)) {
    const staying: LeafChoice = { leafFilter: id => !moving(id) };
    drawScene(below, scene, { background: true, borders: true, leaves: staying });
    drawVeil(below);
    drawIsolated(below, scene, leavesBelow);
    above.reset();
    drawIsolated(above, scene, leavesAbove);
  } else {
    drawScene(below, scene, { background: !bare, leaves: leavesBelow });
    drawScene(above, scene, { borders: !bare, leaves: leavesAbove });
  }
  return { below: below.canvas, above: above.canvas, bare };
}

/** Draws a frame from the pictures. `drawStretch` draws what changes. */
export function composeSplitScene(
  context: CanvasRenderingContext2D,
  scene: Scene,
  { below, above, bare }: SplitScene,
  drawStretch: () => void,
): void {
  if (bare) drawScene(context, scene, { background: true, withoutArtwork: true });
  context.resetTransform();
  context.drawImage(below, 0, 0);
  drawStretch();
  context.resetTransform();
  context.drawImage(above, 0, 0);
  if (bare) drawScene(context, scene, { keep: true, borders: true, withoutArtwork: true });
}

/** Draws the leaves of the stretch, including new ones, above the current content of the context. */
export function drawStretchLeaves(
  context: CanvasRenderingContext2D,
  scene: Scene,
  { order, from, to }: Stretch,
  moving: (id: string) => boolean = () => false,
): void {
  const leaves: LeafChoice = {
    leafFilter: id => {
      const place = placeOf(order, id) ?? from;
      return place >= from && place <= to && !moving(id);
    },
    paintRange: { order, from, to },
  };
  if (dimsIsolation(scene.editor)) drawIsolated(context, scene, leaves);
  else drawScene(context, scene, { keep: true, leaves });
}

/**
 * Returns the paint order index of a leaf. Copies created by a layer's appearance have that of their
 * original.
 */
function placeOf(order: ReadonlyMap<string, number>, id: string): number | undefined {
  return order.get(id) ?? order.get(originOf(id));
}
