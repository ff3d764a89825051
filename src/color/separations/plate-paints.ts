import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { ColorFields } from '../../core/document/paint-types';
import { drawNode } from '../../core/render/draw-node';
import type { LayerPool, OffscreenLayer } from '../../core/render/offscreen-layers';
import {
  activeRasterEffects,
  KNOCKOUT,
  type RasterEffectContext,
  registerRasterEffect,
} from '../../core/render/raster-effects';
import { rgbToHex } from '../../engines/paint/color';
import { spotInks, spotSwatches } from './spot-inks';

/** How a plate shows a node. */
export type NodeOnPlate = (node: Node) => Node;

/** Paper, and so the colour of what has none of a plate's ink. */
export const WHITE = '#ffffff';

/** The gray that shows how much of the paper an ink leaves, 0 to 1. */
export function grayOf(light: number): string {
  const value = light * 255;
  return rgbToHex({ r: value, g: value, b: value });
}

/** A colour that no swatch and no ink values speak for any more. */
export function plain<C extends ColorFields>(
  { swatchId: _, tint: __, cmyk: ___, mode: ____, ...rest }: C,
  color: string,
): C {
  return { ...rest, color } as unknown as C;
}

/** Whether the ink of a node's paint leaves others on their plates. */
export const overprints = (node: Node, which: 'fill' | 'stroke'): boolean =>
  !!(which === 'fill' ? node.overprintFill : node.overprintStroke);

/** More or less of an ink takes the place of the same ink beneath; only the plates of others are left as they are. */
export function replacing(node: Node): Node {
  if (!node.overprintFill && !node.overprintStroke) return node;
  return { ...node, overprintFill: undefined, overprintStroke: undefined } as Node;
}

/**
 * An object with those of its effects that a plate shows. Also without any, what a group holds isn't mixed with what lies
 * beneath the group.
 */
export function withEffects(node: Node, effects: Effect[]): Node {
  const isGroup = node.type === 'group' || node.type === 'layer';
  return { ...node, effects, ...(isGroup && activeRasterEffects(node) && { isolate: true }) } as Node;
}

/** Tells whether a colour is printed with a spot ink's own plate. */
export function isSpotIn(doc: DocumentView): (color: ColorFields) => boolean {
  const spots = new Set(spotInks(doc).map(({ id }) => id));
  return ({ swatchId }) => !!swatchId && spots.has(swatchId);
}

/** Tells whether a colour is that of a spot ink for which process inks are printed. */
export function isStandInIn(doc: DocumentView): (color: ColorFields) => boolean {
  const ids = new Set(spotSwatches(doc).flatMap(({ id, printAsProcess }) => (printAsProcess ? id : [])));
  return ({ swatchId }) => !!swatchId && ids.has(swatchId);
}

/** What decides about the inks of a pattern beside its tile: the object that is painted with it. */
export interface TileUse {
  inPicture: boolean;
  isOver: boolean;
}

export const TILE_USES: readonly TileUse[] = [false, true].flatMap(inPicture =>
  [false, true].map(isOver => ({ inPicture, isOver })),
);

/** The pattern as a plate shows it in such a use. */
export const tileId = (id: string, { inPicture, isOver }: TileUse): string =>
  [id, inPicture, isOver].join('|');

/** Whether a shadow or glow changes nothing of the ink on a plate that lies there already. */
export const leavesInk = ({ mode, color, shadowFrom }: Effect): boolean =>
  mode === 'multiply' && color === WHITE && shadowFrom !== 'darkness';

/** A node that prints none of a plate's inks, and leaves no room for them where it isn't transparent. */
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

/** A node by itself on a new layer, where that of an effect stands. */
export function drawnLike(
  { canvas }: OffscreenLayer,
  node: Node,
  scale: number,
  pool: LayerPool,
  { doc, transform: [a, b, c, d, e, f], x, y }: RasterEffectContext,
): OffscreenLayer {
  const layer = pool.acquire(canvas.width, canvas.height);
  layer.context.setTransform(a, b, c, d, e - x, f - y);
  drawNode(layer.context, doc, node, { scale, hairline: 1 / scale });
  return layer;
}
