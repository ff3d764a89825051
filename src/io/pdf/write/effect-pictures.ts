import { settleWithin } from '../../../base/settle-within';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import { commonRect, inflateRect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { BlendMode, Effect, Node } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import { isBlendMode } from '../../../core/render/blend-modes';
import { imagesMissedBy } from '../../../core/render/decoded-images';
import { drawNode } from '../../../core/render/draw-node';
import { newLayer, type OffscreenLayer, offscreenLayerPool } from '../../../core/render/offscreen-layers';
import {
  cutOut,
  drawEffectBeneath,
  liesBeneath,
  type RasterEffectContext,
  rasterEffectMargin,
} from '../../../core/render/raster-effects';
import { IMAGE_WAIT } from '../../../raster/preload-images';
import { unbaked } from '../../baked-document';
import { showsOwnShadow } from './own-shadow';
import type { PaintContext } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import { showInOwnInk } from './pictures-in-ink';

const USUAL_PPI = 300;
const LONGEST_SIDE = 6000;

/** A part of the document as pixels, whose corners lie on whole ones. */
export interface Picture extends OffscreenLayer {
  rect: Rect;
}

/**
 * Writes what a node's effects make of it, as pictures. Answers whether that was all of the node: shadows and glows
 * only lie beneath it, so that it can still be written itself.
 */
export async function drawEffects(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
  effects: readonly Effect[],
): Promise<boolean> {
  const bounds = sharedBounds(painter.doc, node, 'painted');
  const area = bounds && commonRect(bounds, context.cull);
  if (!area) return true;
  try {
    await drawPictures(painter, context, node, effects, area);
    return !effects.every(liesBeneath);
  } catch (error) {
    console.warn(error);
    painter.warnings.add('Effects such as shadows and blurs could not be included in the PDF.');
    return false;
  }
}

async function drawPictures(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
  effects: readonly Effect[],
  area: Rect,
): Promise<void> {
  const { doc } = painter;
  const { opacity = 1, blendMode = 'normal' } = node;
  const scale = scaleFor(painter, area);
  // As the node was drawn, with those of its effects that change the object itself.
  const source = unbaked(node);
  const changed = source.effects!.filter(effect => !liesBeneath(effect));
  const object = { ...source, opacity: 1, blendMode: 'normal', effects: changed } as Node;
  // What covers a member of a knockout group has no mask.
  object.opacityMask = node.opacityMask;
  const beneath = effects.filter(liesBeneath);
  const show = async (picture: Picture, mode: BlendMode) => {
    await painter.pictures.show(context, picture.canvas, picture.rect, { opacity, blendMode: mode });
  };
  if (beneath.length) {
    const margin = rasterEffectMargin(beneath, scale) / scale;
    const layer = await pictureOf(doc, object, inflateRect(area, margin), scale);
    for (const effect of beneath) {
      const shadow = emptyPicture(area, scale);
      const [x, y] = [layer.rect.x - shadow.rect.x, layer.rect.y - shadow.rect.y];
      const place: RasterEffectContext = {
        ...{ doc, node, x: Math.round(x * scale), y: Math.round(y * scale) },
        transform: [scale, 0, 0, scale, 0, 0],
      };
      drawEffectBeneath(shadow.context, layer, effect, scale, offscreenLayerPool, place);
      const mode = isBlendMode(effect.mode) && effect.mode !== 'normal' ? effect.mode : blendMode;
      const color = onlyColorOf(effect);
      if (showsOwnShadow(painter, node, color ? painter.colors.values({ color }) : null))
        cutOut(shadow, layer, place.x, place.y);
      if (color)
        painter.pictures.showTint(context, shadow.canvas, color, shadow.rect, { opacity, blendMode: mode });
      else await show(shadow, mode);
    }
  }
  if (beneath.length === effects.length) return;
  const picture = await pictureOf(doc, object, area, scale);
  if (!(await showInOwnInk(painter, context, source, picture))) await show(picture, blendMode);
}

/** Writes a picture of a node instead of the node itself. */
export async function showPicture(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
  ppi?: number,
): Promise<void> {
  const bounds = sharedBounds(painter.doc, node, 'painted');
  const area = bounds && commonRect(bounds, context.cull);
  if (!area) return;
  const picture = await pictureOf(painter.doc, node, area, scaleFor(painter, area, ppi));
  await painter.pictures.show(context, picture.canvas, picture.rect);
}

/** At least the resolution to which the file brings other pictures down. */
export function scaleFor({ doc, options }: PdfFilePainter, { w, h }: Rect, asked?: number): number {
  const { downsample = 'none', ppi = USUAL_PPI } = options.images ?? {};
  const least = asked ?? (downsample === 'none' ? USUAL_PPI : ppi);
  return Math.min(Math.max(least, doc.root.rasterResolution || 0) / 72, LONGEST_SIDE / Math.max(w, h, 1));
}

/** The color that all of a shadow or glow has; undefined for a shadow in the colors of its object. */
function onlyColorOf({ type, color, shadowFrom }: Effect): string | undefined {
  if (type === 'dropShadow' && shadowFrom === 'darkness') return undefined;
  return typeof color === 'string' ? color : type === 'outerGlow' ? '#ffff00' : '#000000';
}

/** Draws a node by itself; pictures in it are waited for. */
export async function pictureOf(doc: DocumentView, node: Node, area: Rect, scale: number): Promise<Picture> {
  const picture = emptyPicture(area, scale);
  const { context, canvas, rect } = picture;
  const draw = () => {
    context.reset();
    context.setTransform(scale, 0, 0, scale, -rect.x * scale, -rect.y * scale);
    const viewRect = inflateRect(rect, 2 / scale);
    drawNode(context, doc, node, { scale, viewRect, hairline: 1 / scale, textHints: true, strict: true });
  };
  const { loading } = imagesMissedBy(draw);
  if (loading.length && (await settleWithin(loading, IMAGE_WAIT))) draw();
  return { canvas, context, rect };
}

/** The rectangle grown to whole pixels, which pictures of one scale share where they overlap. */
export function wholePixels({ x, y, w, h }: Rect, scale: number): Rect {
  const [left, top] = [Math.floor(x * scale), Math.floor(y * scale)];
  const width = Math.max(1, Math.ceil((x + w) * scale) - left);
  const height = Math.max(1, Math.ceil((y + h) * scale) - top);
  return { x: left / scale, y: top / scale, w: width / scale, h: height / scale };
}

function emptyPicture(area: Rect, scale: number): Picture {
  const rect = wholePixels(area, scale);
  const [width, height] = [rect.w, rect.h].map(side => Math.round(side * scale));
  return { ...newLayer(width, height, { willReadFrequently: true }), rect };
}
