import { clamp } from '../../base/numbers';
import { hexToRgb } from '../../engines/paint/color';
import { effectShift, effectSpread } from '../bounds/outsets';
import type { DocumentView } from '../document/document-view';
import type { Effect, Node } from '../document/node';
import { applyLinear, matrixScaleFactor } from '../geometry/matrix';
import type { Matrix } from '../geometry/types';
import { blendOperation, isBlendMode } from './blend-modes';
import type { DrawOptions } from './draw-options';
import { effectColor, liesBeneath } from './effect-table';
import { type InnerLight, innerCoverLayer, innerGlowLayer } from './inner-light';
import { blurLayer, copyLayer, drawShadowOnly, featherLayer } from './layer-filters';
import type { LayerPool, OffscreenLayer } from './offscreen-layers';

/** Where a layer comes from and stands: what an effect needs that reads more than pixels. */
export interface RasterEffectContext {
  /** The target's transform from document points to device pixels. */
  transform: Matrix;
  doc: DocumentView;
  node: Node;
  /** The layer's upper left corner on the target, in device pixels. */
  x: number;
  y: number;
  /** What of the document is drawn; absent means all. */
  drawn?: Pick<DrawOptions, 'roots' | 'upTo'>;
  /** Where the layer is going to be drawn, in device pixels. */
  target?: CanvasRenderingContext2D;
}

/** Answers a new layer from the pool, or nothing to leave the layer as it is; `scale` is device pixels a point. */
export type RasterEffectRenderer = (
  layer: OffscreenLayer,
  effect: Effect,
  scale: number,
  pool: LayerPool,
  context: RasterEffectContext,
) => OffscreenLayer | null | undefined;

/** Draws what is left of an object on a new layer; the one given shows the whole with its effects. */
export type DrawRest = (
  whole: OffscreenLayer,
  scale: number,
  pool: LayerPool,
  context: RasterEffectContext,
) => OffscreenLayer;

interface RegisteredEffect {
  draw: RasterEffectRenderer;
  margin?: (effect: Effect) => number;
}

/**
 * An effect that leaves nothing of its object but the shadows and glows beneath it, and with `around` only as far as the
 * object doesn't cover them. Nobody can choose it: views of a document have it where the object is printed apart from these.
 * With `drawRest`, some of the object is drawn all the same.
 */
export const ONLY_BENEATH = 'onlyBeneath';

/** A node with nothing left of it but the shadows and glows beneath it. */
export function onlyShadows(node: Node): Node {
  const effects = node.effects?.map(effect =>
    effect.type === ONLY_BENEATH ? { ...effect, drawRest: undefined } : effect,
  );
  return { ...node, effects: [...(effects ?? []), { type: ONLY_BENEATH }] } as Node;
}

/**
 * What of an Inner Glow leaves nothing of its object but the light, as a cover in the colours that both make together: no
 * ink can be lit by itself, since black has no yellow that would be left.
 */
export const COVER = 'isCover';

/** Another one, which leaves of its object only the shape in white, as on the plates of inks that it doesn't have. */
export const KNOCKOUT = 'inkKnockout';

/** The types of effects that are drawn on pixels. */
export const RASTER_EFFECT_TYPES = new Set([
  ...['dropShadow', 'outerGlow', 'innerGlow', 'blur', 'feather'],
  ONLY_BENEATH,
]);

const registered = new Map<string, RegisteredEffect>();

/** Further away than this, what the built-in effects blur has next to no weight, but still its price. */
const SOFT_MARGIN = 768;

/** Brings a raster effect type; `margin` tells how far an effect reaches beyond its node, in points. */
export function registerRasterEffect(
  type: string,
  draw: RasterEffectRenderer,
  options: { margin?: (effect: Effect) => number } = {},
): void {
  RASTER_EFFECT_TYPES.add(type);
  registered.set(type, { draw, margin: options.margin });
}

/** Whether an effect is told where its object stands, such as one whose pixels lie on a grid of the page. */
export function seesPlace({ type }: Effect): boolean {
  return registered.has(type);
}

/** A node's visible raster effects in order, or null. */
export function activeRasterEffects(node: Pick<Node, 'effects'>): Effect[] | null {
  const { effects } = node;
  if (!effects?.length) return null;
  const active = effects.filter(effect => effect && !effect.hidden && RASTER_EFFECT_TYPES.has(effect.type));
  return active.length ? active : null;
}

/**
 * How many device pixels around the bitmap an object with these effects needs: with fewer, it would seem to end near
 * the border of the view, and glow or fade there.
 */
export function rasterEffectMargin(
  effects: readonly Effect[] | null,
  scale: number,
  minimum = 96,
  maximum = 1536,
): number {
  let margin = minimum;
  for (const effect of effects ?? []) {
    const own = registered.get(effect.type)?.margin?.(effect);
    if (own) margin = Math.max(margin, own * scale + 8);
    else {
      const spread = Math.min(SOFT_MARGIN, effectSpread(effect) * scale + 8);
      margin = Math.max(margin, effectShift(effect) * scale + spread);
    }
  }
  return Math.min(maximum, margin);
}

/**
 * Draws a layer with its effects at a place of the target, whose alpha and composite operation already are the
 * node's. Filters change the layer one after the other; shadows and glows lie beneath the result. With `failed`, an
 * effect that throws is reported and left out.
 */
export function applyRasterEffects(
  target: CanvasRenderingContext2D,
  layer: OffscreenLayer,
  effects: readonly Effect[] | null,
  scale: number,
  pool: LayerPool,
  x: number,
  y: number,
  context: RasterEffectContext,
  failed?: (error: unknown) => void,
): void {
  const made: OffscreenLayer[] = [];
  const attempt = (draw: () => void) => {
    if (!failed) return draw();
    try {
      draw();
    } catch (error) {
      failed(error);
    }
  };
  let current = layer;
  try {
    for (const effect of effects ?? []) {
      attempt(() => {
        const next = filterEffectLayer(current, effect, scale, pool, context);
        if (!next || next === current) return;
        made.push(next);
        current = next;
      });
    }
    const bare = effects?.find(({ type }) => type === ONLY_BENEATH);
    const drawBeneath = bare?.around ? drawEffectAround : drawEffectBeneath;
    for (const effect of (effects ?? []).flatMap(shadowsOf))
      attempt(() => drawBeneath(target, current, effect, scale, pool, context));
    const { drawRest } = (bare ?? {}) as { drawRest?: DrawRest };
    if (drawRest) made.push((current = drawRest(current, scale, pool, context)));
    if (!bare || drawRest) target.drawImage(current.canvas, x, y);
  } finally {
    for (const each of made) pool.release(each);
  }
}

/** The colour of a shadow with its opacity, as the drawing surface reads it. */
function shadowColor(effect: Effect): string {
  const { r, g, b } = hexToRgb(effectColor(effect)!);
  return `rgba(${r},${g},${b},${clamp(numberOf(effect, 'opacity', 0.75), 0, 1)})`;
}

/** A number of an effect's parameters; what is missing or no number counts as the given value. */
export function numberOf(effect: Effect, key: string, missing: number): number {
  const value = effect[key];
  return typeof value === 'number' && Number.isFinite(value) ? value : missing;
}

function filterEffectLayer(
  layer: OffscreenLayer,
  effect: Effect,
  scale: number,
  pool: LayerPool,
  context: RasterEffectContext,
): OffscreenLayer | null | undefined {
  const own = registered.get(effect.type);
  if (own) return own.draw(layer, effect, scale, pool, context);
  if (effect.type === 'blur') return blurLayer(layer, numberOf(effect, 'radius', 0) * scale, pool);
  if (effect.type === 'feather')
    return featherLayer(layer, Math.max(0, numberOf(effect, 'radius', 0) * scale), pool);
  if (effect.type !== 'innerGlow') return null;
  const operation = isBlendMode(effect.mode) ? blendOperation(effect.mode) : 'screen';
  const glow = { ...lightOf(effect, scale), operation };
  return (effect[COVER] ? innerCoverLayer : innerGlowLayer)(layer, pool, glow);
}

/** The light of an Inner Glow at so many pixels a point. */
export function lightOf(effect: Effect, scale: number): InnerLight {
  return {
    color: hexToRgb(effectColor(effect)!),
    opacity: clamp(numberOf(effect, 'opacity', 0.75), 0, 1),
    blur: Math.max(0, 2 * numberOf(effect, 'blur', 5) * scale),
    fromCenter: effect.source === 'center',
  };
}

/** A glow as two shadows, one after the other mixed with what lies beneath; any other effect as it is. */
export function shadowsOf(effect: Effect): Effect[] {
  if (effect.type !== 'outerGlow') return [effect];
  const blur = numberOf(effect, 'blur', 5);
  const color = effectColor(effect);
  const shadow = { ...effect, type: 'dropShadow', x: 0, y: 0, color, shadowFrom: undefined };
  return [
    { ...shadow, blur: 2 * blur },
    { ...shadow, blur },
  ];
}

/** Draws one of the `shadowsOf` an effect beneath what is on a layer, without that itself. */
export function drawEffectBeneath(
  target: CanvasRenderingContext2D,
  layer: OffscreenLayer,
  effect: Effect,
  scale: number,
  pool: LayerPool,
  context: RasterEffectContext,
): void {
  if (!liesBeneath(effect)) return;
  if (effect.filters) {
    drawFilteredBeneath(target, layer, effect, scale, pool, context);
    return;
  }
  const { x, y, transform } = context;
  const composite = target.globalCompositeOperation;
  const alpha = target.globalAlpha;
  if (typeof effect.mode === 'string' && effect.mode !== 'normal')
    target.globalCompositeOperation = blendOperation(effect.mode);
  try {
    // The shadow falls in a direction of the document, however the view is turned.
    const offset = applyLinear(transform, numberOf(effect, 'x', 0), numberOf(effect, 'y', 0));
    const factor = scale / (matrixScaleFactor(transform) || 1);
    const [dx, dy] = [offset.x * factor, offset.y * factor];
    const blur = Math.max(0, numberOf(effect, 'blur', 0) * scale);
    if (effect.shadowFrom !== 'darkness') {
      drawShadowOnly(target, layer.canvas, shadowColor(effect), blur, dx, dy, x, y);
      return;
    }
    const shadow = darkenedLayer(layer, darkOf(effect), blur / 2, pool);
    target.globalAlpha = alpha * clamp(numberOf(effect, 'opacity', 0.75), 0, 1);
    target.drawImage(shadow.canvas, x + dx, y + dy);
    pool.release(shadow);
  } finally {
    target.globalCompositeOperation = composite;
    target.globalAlpha = alpha;
  }
}

/**
 * The same of a shadow that has effects of its own: whatever they make of it takes the place of what lies beneath. Nobody
 * can choose them; views of a document have them.
 */
function drawFilteredBeneath(
  target: CanvasRenderingContext2D,
  layer: OffscreenLayer,
  { filters, ...effect }: Effect,
  scale: number,
  pool: LayerPool,
  context: RasterEffectContext,
): void {
  let shadow = pool.acquire(layer.canvas.width, layer.canvas.height);
  drawEffectBeneath(shadow.context, layer, effect as Effect, scale, pool, onLayer(context));
  for (const filter of filters as Effect[]) {
    const next = filterEffectLayer(shadow, filter, scale, pool, context);
    if (!next || next === shadow) continue;
    pool.release(shadow);
    shadow = next;
  }
  layOver(target, shadow.canvas, context.x, context.y);
  pool.release(shadow);
}

/** The same place on a layer that begins at the corner of an object's own one. */
function onLayer({
  transform: [a, b, c, d, e, f],
  x,
  y,
  ...context
}: RasterEffectContext): RasterEffectContext {
  return { ...context, transform: [a, b, c, d, e - x, f - y], x: 0, y: 0 };
}

/** The same without what lies behind the object itself. */
function drawEffectAround(
  target: CanvasRenderingContext2D,
  layer: OffscreenLayer,
  effect: Effect,
  scale: number,
  pool: LayerPool,
  context: RasterEffectContext,
): void {
  if (!liesBeneath(effect)) return;
  const shadow = pool.acquire(layer.canvas.width, layer.canvas.height);
  drawEffectBeneath(shadow.context, layer, effect, scale, pool, onLayer(context));
  layOver(shadow.context, layer.canvas, 0, 0, 'destination-out');
  target.save();
  if (effect.filters) {
    target.globalAlpha = 1;
    target.globalCompositeOperation = 'source-over';
  } else if (isBlendMode(effect.mode) && effect.mode !== 'normal')
    target.globalCompositeOperation = blendOperation(effect.mode);
  target.drawImage(shadow.canvas, context.x, context.y);
  target.restore();
  pool.release(shadow);
}

/** Lays a picture over a surface pixel on pixel, in whatever way that was drawn on last. */
export function layOver(
  context: CanvasRenderingContext2D,
  picture: HTMLCanvasElement,
  x: number,
  y: number,
  operation: GlobalCompositeOperation = 'source-over',
): void {
  context.save();
  context.resetTransform();
  context.globalAlpha = 1;
  context.globalCompositeOperation = operation;
  context.drawImage(picture, x, y);
  context.restore();
}

/** The black that darkens a shadow in the content's own colours. On the plate of an ink it is as dark as black has of that. */
function darkOf(effect: Effect): string {
  const { r, g, b } = hexToRgb(typeof effect.black === 'string' ? effect.black : '#000000');
  return `rgba(${r},${g},${b},${clamp(numberOf(effect, 'darkness', 1), 0, 1)})`;
}

/** A blurred copy of the content that something darkens. */
function darkenedLayer(layer: OffscreenLayer, dark: string, sigma: number, pool: LayerPool): OffscreenLayer {
  const copy = copyLayer(layer, pool);
  copy.context.globalCompositeOperation = 'source-atop';
  copy.context.fillStyle = dark;
  copy.context.fillRect(0, 0, copy.canvas.width, copy.canvas.height);
  const blurred = blurLayer(copy, sigma, pool);
  pool.release(copy);
  return blurred;
}
