import { sharedBounds } from '../../../core/bounds/node-bounds';
import { commonRect, inflateRect } from '../../../core/bounds/rects';
import type { Effect, Node } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import { isBlendMode } from '../../../core/render/blend-modes';
import { offscreenLayerPool } from '../../../core/render/offscreen-layers';
import {
  drawEffectBeneath,
  layOver,
  liesBeneath,
  type RasterEffectContext,
  rasterEffectMargin,
  shadowsOf,
} from '../../../core/render/raster-effects';
import { shadowParts } from './own-shadow';
import type { PaintContext } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import { showInOwnInks, showShadowInOwnInks } from './pictures-in-ink';
import { emptyPicture, pictureOf, scaleFor } from './pictures-of-nodes';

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
  // With those of its effects that change the object itself; its outline has changed already.
  const changed = node.effects!.filter(effect => !liesBeneath(effect));
  const object = { ...node, opacity: 1, blendMode: 'normal', effects: changed } as Node;
  const beneath = effects.filter(liesBeneath);
  const pictured = { node, area, scale };
  if (beneath.length) {
    const margin = rasterEffectMargin(beneath, scale) / scale;
    const layer = await pictureOf(doc, object, inflateRect(area, margin), scale);
    for (const effect of beneath.flatMap(shadowsOf)) {
      const mode = isBlendMode(effect.mode) && effect.mode !== 'normal' ? effect.mode : blendMode;
      const color = onlyColorOf(effect);
      const inks = color ? painter.colors.values({ color }) : null;
      for (const part of shadowParts(painter, node, inks, mode)) {
        const shadow = emptyPicture(area, scale);
        const [x, y] = [layer.rect.x - shadow.rect.x, layer.rect.y - shadow.rect.y];
        const place: RasterEffectContext = {
          ...{ doc, node, x: Math.round(x * scale), y: Math.round(y * scale) },
          transform: [scale, 0, 0, scale, 0, 0],
        };
        drawEffectBeneath(shadow.context, layer, effect, scale, offscreenLayerPool, place);
        if (part.place !== 'everywhere') {
          const operation = part.place === 'around' ? 'destination-out' : 'destination-in';
          layOver(shadow.context, layer.canvas, place.x, place.y, operation);
        }
        const look = { opacity, blendMode: part.mode };
        if (part.inks) painter.pictures.showTint(context, shadow.canvas, part.inks, shadow.rect, look);
        else if (!(await showShadowInOwnInks(painter, context, pictured, effect, shadow, part.mode)))
          await painter.pictures.show(context, shadow.canvas, shadow.rect, look);
      }
    }
  }
  if (beneath.length === effects.length) return;
  const picture = await pictureOf(doc, object, area, scale);
  if (!(await showInOwnInks(painter, context, pictured, picture)))
    await painter.pictures.show(context, picture.canvas, picture.rect, { opacity, blendMode });
}

/** The color that all of a shadow or glow has; undefined for a shadow in the colors of its object. */
function onlyColorOf({ type, color, shadowFrom }: Effect): string | undefined {
  if (type === 'dropShadow' && shadowFrom === 'darkness') return undefined;
  return typeof color === 'string' ? color : '#000000';
}
