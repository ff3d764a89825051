import type { TextNode } from '../../core/document/node';
import type { CharAttrs } from '../../core/document/text-types';
import type { MixedStyle } from '../engine/styled-ranges';

/** The attributes that grow with a text that was enlarged. */
const SIZES = ['fontSize', 'leading', 'baselineShift'] as const satisfies (keyof CharAttrs)[];

/** A style of a text with its sizes as they are seen: letters of 12 points that were doubled measure 24. */
export function seenSizes(text: TextNode, style: MixedStyle): MixedStyle {
  return scaledSizes(style, heightScale(text));
}

/** Attributes with sizes as the text itself counts them, so that they are seen as asked for. */
export function ownSizes<S extends Partial<CharAttrs>>(text: TextNode, seen: S): S {
  return scaledSizes(seen, 1 / heightScale(text));
}

function scaledSizes<S extends object>(style: S, factor: number): S {
  if (factor === 1) return style;
  const scaled = { ...style } as Record<string, unknown>;
  for (const key of SIZES) {
    const value = scaled[key];
    if (typeof value === 'number') scaled[key] = Number((value * factor).toPrecision(12));
  }
  return scaled as S;
}

function heightScale({ transform: [, , c, d] }: TextNode): number {
  const scale = Math.hypot(c, d);
  return scale > 1e-9 && Math.abs(scale - 1) > 1e-9 ? scale : 1;
}
