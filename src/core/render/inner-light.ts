import type { Rgb } from '../../engines/paint/color';
import { copyLayer, drawLightFromEdges, drawShadowOnly } from './layer-filters';
import { type OffscreenLayer, offscreenLayerPool } from './offscreen-layers';

/** A light or glow within the content of a layer. */
export interface InnerLight {
  color: Rgb;
  opacity: number;
  blur: number;
  /** Whether it spreads from the center instead of from the edges. */
  fromCenter: boolean;
}

/** A light with the operation that blends it with the content. */
interface InnerGlow extends InnerLight {
  operation: GlobalCompositeOperation;
}

/** Returns a layer with only the light, clipped to the content of `layer`. */
function innerLight(
  layer: OffscreenLayer,
  { color: { r, g, b }, opacity, blur, fromCenter }: InnerLight,
): OffscreenLayer {
  const light = offscreenLayerPool.acquire(layer.canvas.width, layer.canvas.height);
  const color = `rgba(${r},${g},${b},${opacity})`;
  if (fromCenter) drawShadowOnly(light.context, layer.canvas, color, blur, 0, 0);
  else drawLightFromEdges(light.context, layer, { blur, color });
  light.context.globalCompositeOperation = 'destination-in';
  light.context.drawImage(layer.canvas, 0, 0);
  return light;
}

/** Returns a copy of a layer with the light blended onto it. */
export function innerGlowLayer(layer: OffscreenLayer, glow: InnerGlow): OffscreenLayer {
  const light = innerLight(layer, glow);
  const result = copyLayer(layer);
  result.context.globalCompositeOperation = glow.operation;
  result.context.drawImage(light.canvas, 0, 0);
  offscreenLayerPool.release(light);
  return result;
}

/**
 * Makes the cover more opaque the more ink its color has, since inks mixed with those below look lighter than
 * the light itself. White light only removes ink and isn't affected.
 */
const DEPTH = 5;

/** Colors that differ by no more are equal, since semitransparent ones are stored with this precision. */
const ROUNDED = 2;

/** Artwork that is less opaque is semitransparent, and inks beneath it show through. */
const SOLID = 0.9;

/**
 * Returns the light as a normal layer that covers the content: in the resulting colors, and as opaque as the
 * light is strong. Areas that the light doesn't change stay transparent.
 */
export function innerCoverLayer(layer: OffscreenLayer, glow: InnerGlow): OffscreenLayer {
  const { width, height } = layer.canvas;
  const result = innerLight(layer, glow);
  const whole = copyLayer(layer);
  whole.context.globalCompositeOperation = glow.operation;
  const { r, g, b } = glow.color;
  whole.context.fillStyle = `rgb(${r},${g},${b})`;
  whole.context.fillRect(0, 0, width, height);
  const pixelsOf = ({ context }: OffscreenLayer) => context.getImageData(0, 0, width, height);
  const [{ data: own }, { data: mixed }, cover] = [layer, whole, result].map(pixelsOf);
  const { data } = cover;
  for (let i = 0; i < data.length; i += 4) {
    if (!data[i + 3]) continue;
    const alpha = own[i + 3] / 255;
    const solid = alpha < 1 ? solidAround(own, i, width) : 1;
    // In semitransparent artwork the light itself is visible; at antialiased edges it isn't.
    const part = (light: number, k: number) => light + ((mixed[i + k] - light) * solid) / alpha;
    const [red, green, blue] = [part(r, 0), part(g, 1), part(b, 2)];
    const [dr, dg, db] = [red - own[i], green - own[i + 1], blue - own[i + 2]];
    const isSolid = solid > SOLID;
    if (isSolid && Math.max(Math.abs(dr), Math.abs(dg), Math.abs(db)) <= ROUNDED / alpha) {
      data[i + 3] = 0;
      continue;
    }
    const strength = data[i + 3] / 255;
    const ink = 1 - Math.max(0, Math.min(red, green, blue)) / 255;
    const lit = Math.min(1, strength / alpha);
    const dark = (1 - lit) ** (1 + (isSolid ? DEPTH * lit * ink : 0));
    const covers = alpha * (1 - dark);
    const share = strength / (strength + (covers - strength) * alpha);
    data[i] = own[i] + dr * share;
    data[i + 1] = own[i + 1] + dg * share;
    data[i + 2] = own[i + 2] + db * share;
    data[i + 3] = 255 * covers;
  }
  result.context.putImageData(cover, 0, 0);
  offscreenLayerPool.release(whole);
  return result;
}

/** Returns the highest opacity around a pixel, to tell an edge from semitransparent artwork. */
function solidAround(pixels: Uint8ClampedArray, at: number, width: number): number {
  let most = 0;
  for (const line of [at - 4 * width, at, at + 4 * width])
    for (const pixel of [line - 4, line, line + 4]) most = Math.max(most, pixels[pixel + 3] ?? 0);
  return most / 255;
}
