import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { ColorFields } from '../../core/document/paint-types';
import { drawNode } from '../../core/render/draw-node';
import { type OffscreenLayer, offscreenLayerPool } from '../../core/render/offscreen-layers';
import {
  activeRasterEffects,
  KNOCKOUT,
  type RasterEffectContext,
  registerRasterEffect,
} from '../../core/render/raster-effects';
import { rgbToHex } from '../../engines/paint/color';
import { spotInks, spotSwatches } from './spot-inks';

/** Converts a node for a plate. */
export type NodeOnPlate = (node: Node) => Node;

/**
 * The ways in which a plate shows a node. Most nodes are `plain`: every color is as dark as it has of the ink.
 * Filters and some blend modes need the colors, though. Their objects are `converted`: drawn in color with all
 * their contents, which are `pictured`, and then turned into ink by an effect.
 */
export type Way = 'plain' | 'pictured' | 'converted';

/** The color of paper and of artwork without ink. */
export const WHITE = '#ffffff';

/** Returns the gray for a given share of visible paper, from 0 to 1. */
export function grayOf(light: number): string {
  const value = light * 255;
  return rgbToHex({ r: value, g: value, b: value });
}

/** Returns a color without its swatch and ink values. */
export function plain<C extends ColorFields>(
  { swatchId: _, tint: __, cmyk: ___, mode: ____, ...rest }: C,
  color: string,
): C {
  return { ...rest, color } as unknown as C;
}

/** Whether a paint of a node overprints. */
export const overprints = (node: Node, which: 'fill' | 'stroke'): boolean =>
  !!(which === 'fill' ? node.overprintFill : node.overprintStroke);

/**
 * Returns a node without overprinting. Overprinting only protects other plates: on its own plate, ink always
 * replaces the ink below.
 */
export function withoutOverprint(node: Node): Node {
  if (!node.overprintFill && !node.overprintStroke) return node;
  return { ...node, overprintFill: undefined, overprintStroke: undefined } as Node;
}

/** Replaces the effects of a node. Groups stay isolated from the artwork below even if no effect is left. */
export function withEffects(node: Node, effects: Effect[]): Node {
  const isGroup = node.type === 'group' || node.type === 'layer';
  return { ...node, effects, ...(isGroup && activeRasterEffects(node) && { isolate: true }) } as Node;
}

/** Returns a test for colors that print on their own spot plate. */
export function isSpotIn(doc: DocumentView): (color: ColorFields) => boolean {
  const spots = new Set(spotInks(doc).map(({ id }) => id));
  return ({ swatchId }) => !!swatchId && spots.has(swatchId);
}

/** Returns a test for spot colors that are printed with process inks. */
export function isStandInIn(doc: DocumentView): (color: ColorFields) => boolean {
  const ids = new Set(spotSwatches(doc).flatMap(({ id, printAsProcess }) => (printAsProcess ? id : [])));
  return ({ swatchId }) => !!swatchId && ids.has(swatchId);
}

/** Properties of a painted object that affect its pattern's plates. */
export interface TileUse {
  inPicture: boolean;
  isOver: boolean;
}

export const TILE_USES: readonly TileUse[] = [false, true].flatMap(inPicture =>
  [false, true].map(isOver => ({ inPicture, isOver })),
);

/** Returns the id of a pattern for a specific use. */
export const tileId = (id: string, { inPicture, isOver }: TileUse): string =>
  [id, inPicture, isOver].join('|');

/** Whether a shadow or glow leaves existing ink unchanged. */
export const leavesInk = ({ mode, color, shadowFrom }: Effect): boolean =>
  mode === 'multiply' && color === WHITE && shadowFrom !== 'darkness';

/** Returns a node that prints none of a plate's ink and removes the ink below where it is opaque. */
export const knockout = (node: Node): Node =>
  ({ ...node, effects: [{ type: KNOCKOUT }, ...(node.effects ?? [])] }) as Node;

registerRasterEffect(KNOCKOUT, ({ canvas, context }) => {
  context.save();
  context.resetTransform();
  context.globalAlpha = 1;
  context.globalCompositeOperation = 'source-atop';
  context.fillStyle = WHITE;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.restore();
  return null;
});

/** Draws a node on a new layer at the same position as an effect's layer. */
export function drawnLike(
  { canvas }: OffscreenLayer,
  node: Node,
  scale: number,
  { doc, transform: [a, b, c, d, e, f], x, y }: RasterEffectContext,
): OffscreenLayer {
  const layer = offscreenLayerPool.acquire(canvas.width, canvas.height);
  layer.context.setTransform(a, b, c, d, e - x, f - y);
  drawNode(layer.context, doc, node, { scale, hairline: 1 / scale });
  return layer;
}
