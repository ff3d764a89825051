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
import { type OffscreenLayer, offscreenLayerPool } from './offscreen-layers';

/** Source and position of a layer, for effects that need more than its pixels. */
export interface RasterEffectContext {
  /** The target's transform from document points to device pixels. */
  transform: Matrix;
  doc: DocumentView;
  node: Node;
  /** Position of the layer's upper left corner on the target, in device pixels. */
  x: number;
  y: number;
  /** The part of the document that is drawn; absent means all. */
  drawn?: Pick<DrawOptions, 'roots' | 'upTo'>;
  /** The context that the layer will be drawn onto, in device pixels. */
  target?: CanvasRenderingContext2D;
}

/**
 * Returns a new layer from the pool, or nothing to leave the layer unchanged. `scale` is device pixels per
 * point.
 */
export type RasterEffectRenderer = (
  layer: OffscreenLayer,
  effect: Effect,
  scale: number,
  context: RasterEffectContext,
) => OffscreenLayer | null | undefined;

/** Draws what remains of an object on a new layer. `whole` shows the object with its effects. */
export type DrawRest = (whole: OffscreenLayer, scale: number, context: RasterEffectContext) => OffscreenLayer;

interface RegisteredEffect {
  draw: RasterEffectRenderer;
  margin?: (effect: Effect) => number;
}

/**
 * An effect that hides its object, but not the shadows and glows below it. With `around`, it also hides those
 * behind the object. Users can't choose it: views of a document use it to print an object separately from its
 * shadows. With `drawRest`, a part of the object is drawn nevertheless.
 */
export const ONLY_BENEATH = 'onlyBeneath';

/** Returns a node of which only the shadows and glows are drawn. */
export function onlyShadows(node: Node): Node {
  const effects = node.effects?.map(effect =>
    effect.type === ONLY_BENEATH ? { ...effect, drawRest: undefined } : effect,
  );
  return { ...node, effects: [...(effects ?? []), { type: ONLY_BENEATH }] } as Node;
}

/**
 * A parameter of Inner Glow that leaves only the light, as a cover in the resulting colors. Inks can't be lit
 * separately: black, for example, contains no yellow that could remain.
 */
export const COVER = 'isCover';

/**
 * An effect that leaves only the object's shape in white, as on plates of inks that the object doesn't have.
 */
export const KNOCKOUT = 'inkKnockout';

/** The effect types that are drawn on pixels. */
export const RASTER_EFFECT_TYPES = new Set([
  'dropShadow',
  'outerGlow',
  'innerGlow',
  'blur',
  'feather',
  ONLY_BENEATH,
]);

const registered = new Map<string, RegisteredEffect>();

/** Distance in pixels beyond which the blur of built-in effects is practically invisible, but still slow. */
const SOFT_MARGIN = 768;

/** Registers a raster effect type. `margin` returns how far an effect reaches beyond its node, in points. */
export function registerRasterEffect(
  type: string,
  draw: RasterEffectRenderer,
  options: { margin?: (effect: Effect) => number } = {},
): void {
  RASTER_EFFECT_TYPES.add(type);
  registered.set(type, { draw, margin: options.margin });
}

/**
 * Whether an effect knows the position of its object, for example to align its pixels with a grid on the
 * page.
 */
export function seesPlace({ type }: Effect): boolean {
  return registered.has(type);
}

/** Returns the visible raster effects of a node in their order, or null if there are none. */
export function activeRasterEffects({ effects }: Pick<Node, 'effects'>): Effect[] | null {
  if (!effects?.length) return null;
  const active = effects.filter(({ hidden, type }) => !hidden && RASTER_EFFECT_TYPES.has(type));
  return active.length ? active : null;
}

/**
 * Returns how many device pixels around the bitmap must be drawn for these effects. Otherwise objects would
 * glow or fade at the border of the view, as if they ended there.
 */
export function rasterEffectMargin(effects: readonly Effect[] | null, scale: number): number {
  const minimum = 96;
  const maximum = 1536;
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
 * Draws a layer with its effects onto the target, which must already have the node's alpha and composite
 * operation. Filters change the layer one after another; shadows and glows are drawn below the result. With
 * `failed`, effects that throw are reported and skipped.
 */
export function applyRasterEffects(
  target: CanvasRenderingContext2D,
  layer: OffscreenLayer,
  effects: readonly Effect[],
  scale: number,
  context: RasterEffectContext,
  failed: ((error: unknown) => void) | undefined,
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
    for (const effect of effects) {
      attempt(() => {
        const next = filterEffectLayer(current, effect, scale, context);
        if (!next || next === current) return;
        made.push(next);
        current = next;
      });
    }
    const bare = effects.find(({ type }) => type === ONLY_BENEATH);
    const drawBeneath = bare?.around ? drawEffectAround : drawEffectBeneath;
    for (const effect of effects.flatMap(shadowsOf))
      attempt(() => drawBeneath(target, current, effect, scale, context));
    const { drawRest } = (bare ?? {}) as { drawRest?: DrawRest };
    if (drawRest) made.push((current = drawRest(current, scale, context)));
    if (!bare || drawRest) target.drawImage(current.canvas, context.x, context.y);
  } finally {
    for (const each of made) offscreenLayerPool.release(each);
  }
}

/** Returns the color of a shadow with its opacity, as a canvas color. */
function shadowColor(effect: Effect): string {
  const { r, g, b } = hexToRgb(effectColor(effect)!);
  return `rgba(${r},${g},${b},${effectOpacity(effect)})`;
}

/** Returns a numeric parameter of an effect, or `missing` if it is absent or invalid. */
export function numberOf(effect: Effect, key: string, missing: number): number {
  const value = effect[key];
  return typeof value === 'number' && Number.isFinite(value) ? value : missing;
}

/** Returns the opacity of a shadow, glow or light, from 0 to 1. */
export const effectOpacity = (effect: Effect): number => clamp(numberOf(effect, 'opacity', 0.75), 0, 1);

function filterEffectLayer(
  layer: OffscreenLayer,
  effect: Effect,
  scale: number,
  context: RasterEffectContext,
): OffscreenLayer | null | undefined {
  const own = registered.get(effect.type);
  if (own) return own.draw(layer, effect, scale, context);
  if (effect.type === 'blur') return blurLayer(layer, numberOf(effect, 'radius', 0) * scale);
  if (effect.type === 'feather')
    return featherLayer(layer, Math.max(0, numberOf(effect, 'radius', 0) * scale));
  if (effect.type !== 'innerGlow') return null;
  const operation = isBlendMode(effect.mode) ? blendOperation(effect.mode) : 'screen';
  const glow = { ...lightOf(effect, scale), operation };
  return (effect[COVER] ? innerCoverLayer : innerGlowLayer)(layer, glow);
}

/** Returns the light of an Inner Glow. `scale` is pixels per point. */
function lightOf(effect: Effect, scale: number): InnerLight {
  return {
    color: hexToRgb(effectColor(effect)!),
    opacity: effectOpacity(effect),
    blur: Math.max(0, 2 * numberOf(effect, 'blur', 5) * scale),
    fromCenter: effect.source === 'center',
  };
}

/** Splits a glow into two shadows that are blended one after the other. Returns other effects unchanged. */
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

/** Draws one of the `shadowsOf` an effect below the content of a layer, without that content. */
export function drawEffectBeneath(
  target: CanvasRenderingContext2D,
  layer: OffscreenLayer,
  effect: Effect,
  scale: number,
  context: RasterEffectContext,
): void {
  if (!liesBeneath(effect)) return;
  if (effect.filters) {
    drawFilteredBeneath(target, layer, effect, scale, context);
    return;
  }
  const { x, y, transform } = context;
  const composite = target.globalCompositeOperation;
  const alpha = target.globalAlpha;
  if (typeof effect.mode === 'string' && effect.mode !== 'normal')
    target.globalCompositeOperation = blendOperation(effect.mode);
  try {
    // The shadow's offset is in document coordinates, so it rotates with the view.
    const offset = applyLinear(transform, numberOf(effect, 'x', 0), numberOf(effect, 'y', 0));
    const factor = scale / (matrixScaleFactor(transform) || 1);
    const [left, top] = [x + offset.x * factor, y + offset.y * factor];
    const blur = Math.max(0, numberOf(effect, 'blur', 0) * scale);
    if (effect.shadowFrom !== 'darkness') {
      drawShadowOnly(target, layer.canvas, shadowColor(effect), blur, left, top);
      return;
    }
    const shadow = darkenedLayer(layer, darkOf(effect), blur / 2);
    target.globalAlpha = alpha * effectOpacity(effect);
    target.drawImage(shadow.canvas, left, top);
    offscreenLayerPool.release(shadow);
  } finally {
    target.globalCompositeOperation = composite;
    target.globalAlpha = alpha;
  }
}

/**
 * Like `drawEffectBeneath`, for a shadow with effects of its own. The result replaces what is below. Users
 * can't create such shadows; views of a document do.
 */
function drawFilteredBeneath(
  target: CanvasRenderingContext2D,
  layer: OffscreenLayer,
  { filters, ...effect }: Effect,
  scale: number,
  context: RasterEffectContext,
): void {
  let shadow = offscreenLayerPool.acquire(layer.canvas.width, layer.canvas.height);
  drawEffectBeneath(shadow.context, layer, effect as Effect, scale, onLayer(context));
  for (const filter of filters as Effect[]) {
    const next = filterEffectLayer(shadow, filter, scale, context);
    if (!next || next === shadow) continue;
    offscreenLayerPool.release(shadow);
    shadow = next;
  }
  layOver(target, shadow.canvas, context.x, context.y);
  offscreenLayerPool.release(shadow);
}

/** Converts the context of a layer to one whose target starts at the layer's corner. */
function onLayer({
  transform: [a, b, c, d, e, f],
  x,
  y,
  ...context
}: RasterEffectContext): RasterEffectContext {
  return { ...context, transform: [a, b, c, d, e - x, f - y], x: 0, y: 0 };
}

/** Like `drawEffectBeneath`, but leaves out what is behind the object itself. */
function drawEffectAround(
  target: CanvasRenderingContext2D,
  layer: OffscreenLayer,
  effect: Effect,
  scale: number,
  context: RasterEffectContext,
): void {
  if (!liesBeneath(effect)) return;
  const shadow = offscreenLayerPool.acquire(layer.canvas.width, layer.canvas.height);
  drawEffectBeneath(shadow.context, layer, effect, scale, onLayer(context));
  layOver(shadow.context, layer.canvas, 0, 0, 'destination-out');
  target.save();
  if (effect.filters) {
    target.globalAlpha = 1;
    target.globalCompositeOperation = 'source-over';
  } else if (isBlendMode(effect.mode) && effect.mode !== 'normal')
    target.globalCompositeOperation = blendOperation(effect.mode);
  target.drawImage(shadow.canvas, context.x, context.y);
  target.restore();
  offscreenLayerPool.release(shadow);
}

/** Draws a picture pixel by pixel, whatever the current settings of the context are. */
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

/**
 * Returns the black that darkens a shadow in the colors of its content. On the plate of an ink it is as dark
 * as black is in that ink.
 */
function darkOf(effect: Effect): string {
  const { r, g, b } = hexToRgb(typeof effect.black === 'string' ? effect.black : '#000000');
  return `rgba(${r},${g},${b},${clamp(numberOf(effect, 'darkness', 1), 0, 1)})`;
}

/** Returns a blurred copy of a layer, darkened by the color `dark`. */
function darkenedLayer(layer: OffscreenLayer, dark: string, sigma: number): OffscreenLayer {
  const copy = copyLayer(layer);
  copy.context.globalCompositeOperation = 'source-atop';
  copy.context.fillStyle = dark;
  copy.context.fillRect(0, 0, copy.canvas.width, copy.canvas.height);
  const blurred = blurLayer(copy, sigma);
  offscreenLayerPool.release(copy);
  return blurred;
}
