import { sharedBounds } from '../../core/bounds/node-bounds';
import { containsRect, inflateRect, transformRectBounds } from '../../core/bounds/rects';
import type { Node } from '../../core/document/node';
import { invertMatrix } from '../../core/geometry/matrix';
import type { Rect } from '../../core/geometry/types';
import { inkBounds, inkOf } from '../../core/render/ink-bounds';
import { newLayer, type OffscreenLayer, offscreenLayerPool } from '../../core/render/offscreen-layers';
import type { RasterEffectContext } from '../../core/render/raster-effects';
import { convertColorModel, hardenEdges } from '../../engines/filters/color-model';
import type { RasterOptions } from '../../engines/filters/raster-options';
import { beforeEffect } from './before-effect';
import { documentRasterSettings } from './document-raster-settings';
import type { RasterizeEffect } from './rasterize-effect';
import { documentToLayer, drawOnGrid, effectWorkArea, shownRect } from './work-area';

/** Renders the layer of an object at the resolution of the effect, so that its pixels become visible. */
export function drawRasterizeEffect(
  source: OffscreenLayer,
  effect: RasterizeEffect,
  scale: number,
  context: RasterEffectContext,
): OffscreenLayer {
  const options = effect.useDocument ? documentRasterSettings(context.doc) : effect;
  const { width, height } = source.canvas;
  const output = offscreenLayerPool.acquire(width, height);
  const ink = options.background === 'white' && inkOnLayer(source, scale, context);
  if (ink) {
    const { x, y, w, h } = inflateRect(ink, options.padding);
    output.context.fillStyle = '#ffffff';
    output.context.setTransform(...documentToLayer(context));
    output.context.fillRect(x, y, w, h);
    output.context.resetTransform();
  }
  const k = options.resolution / 72;
  const area = k / scale < 0.999 ? effectWorkArea(shownRect(source, context), k, context) : null;
  const isRead = !options.antialias || options.colorModel !== 'rgb';
  const [w, h] = [area?.w ?? width, area?.h ?? height];
  const picture = isRead ? newLayer(w, h, { willReadFrequently: true }) : offscreenLayerPool.acquire(w, h);
  if (area) drawOnGrid(picture.context, source, area);
  else picture.context.drawImage(source.canvas, 0, 0);
  if (isRead) limitColors(picture, options);
  if (area) output.context.setTransform(...area.toLayer);
  output.context.imageSmoothingEnabled = false;
  output.context.drawImage(picture.canvas, 0, 0);
  if (!isRead) offscreenLayerPool.release(picture);
  return output;
}

function limitColors({ canvas, context }: OffscreenLayer, { antialias, colorModel }: RasterOptions): void {
  const pixels = context.getImageData(0, 0, canvas.width, canvas.height);
  if (!antialias) hardenEdges(pixels.data);
  convertColorModel(pixels.data, colorModel);
  context.putImageData(pixels, 0, 0);
}

interface Measured {
  version: number | undefined;
  scale: number;
  ink: Rect | null;
}

const measured = new WeakMap<Node, Measured>();

/** Returns the painted area of an object, even if the layer only contains the visible part. */
function inkOnLayer(source: OffscreenLayer, scale: number, context: RasterEffectContext): Rect | null {
  const { doc, node, transform } = context;
  const painted = sharedBounds(doc, node, 'painted');
  const isUpright = !transform[1] && !transform[2];
  if (isUpright && painted && containsRect(shownRect(source, context), painted)) {
    const ink = inkOf(source);
    return ink && transformRectBounds(ink, invertMatrix(documentToLayer(context)));
  }
  // The record of an object without children describes it completely.
  const version = node.children ? doc.nodesVersion : 0;
  let known = measured.get(node);
  if (known?.version !== version || known?.scale !== scale) {
    const at = node.effects?.findIndex(({ type, hidden }) => type === 'rasterize' && !hidden) ?? 0;
    known = { version, scale, ink: inkBounds(doc, [beforeEffect(node, at)], scale) };
    measured.set(node, known);
  }
  return known.ink;
}
