import type { TextNode } from '../../core/document/node';
import type { CharAttrs } from '../../core/document/text-types';
import type { MixedStyle } from './styled-ranges';

/** The attributes that grow with a text that was enlarged. */
const SIZES = ['fontSize', 'leading', 'baselineShift'] as const satisfies (keyof CharAttrs)[];

/**
 * A style of a text with its sizes as they are seen: letters of 12 points that were doubled measure 24, also when a
 * hand has doubled them nearly.
 */
export function seenSizes(text: TextNode, style: MixedStyle): MixedStyle {
  return scaledSizes(style, heightScale(text), 6);
}

/** Attributes with sizes as the text itself counts them, so that they are seen as asked for. */
export function ownSizes<S extends Partial<CharAttrs>>(text: TextNode, seen: S): S {
  return scaledSizes(seen, 1 / heightScale(text));
}

/** A style of one text as another one counts it, so that it looks the same there. */
export function sizesFor<S extends Partial<CharAttrs>>(text: TextNode, from: TextNode, style: S): S {
  const factor = heightScale(from) / heightScale(text);
  return scaledSizes(style, Math.abs(factor - 1) > 1e-9 ? factor : 1);
}

/** Sizes that differ by less are the same to anybody who looks, as after enlarging by hand and back. */
const SAME_SIZE = 0.005;

/** What attributes stated as seen are in a text, keeping its sizes where they look the same. */
export function statedSizes<S extends Partial<CharAttrs>>(text: TextNode, own: CharAttrs, stated: S): S {
  const sizes = ownSizes(text, stated);
  if (sizes === stated) return stated;
  const isSame = (key: (typeof SIZES)[number]) =>
    Math.abs((own[key] ?? Number.NaN) - (sizes[key] ?? Number.NaN)) * heightScale(text) < SAME_SIZE;
  return Object.assign(sizes, Object.fromEntries(SIZES.filter(isSame).map(key => [key, own[key]])));
}

function scaledSizes<S extends object>(style: S, factor: number, digits = 12): S {
  if (factor === 1) return style;
  const scaled = { ...style } as Record<string, unknown>;
  for (const key of SIZES) {
    const value = scaled[key];
    if (typeof value === 'number') scaled[key] = Number((value * factor).toPrecision(digits));
  }
  return scaled as S;
}

function heightScale({ transform: [, , c, d] }: TextNode): number {
  const scale = Math.hypot(c, d);
  return scale > 1e-9 && Math.abs(scale - 1) > 1e-9 ? scale : 1;
}
