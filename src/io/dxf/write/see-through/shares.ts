import type { Node } from '../../../../core/document/node';
import type { AreaMask } from './area-masks';

/** An object, a group or a layer that is painted as a whole, and then faded. */
export interface PaintedWhole {
  opacity: number;
  /** Each of its parts hides what lies beneath it, as far as that part itself is painted. */
  knockout?: boolean;
  /** In a knockout group: its own opacity makes it hide less. */
  hidesLess?: boolean;
  mask?: AreaMask | null;
}

/** How much opacity masks let through at some place; all of what isn't listed. */
export type Lights = ReadonlyMap<PaintedWhole, number>;

/** Something painted in one color. */
export interface PaintedPart {
  /** By its own paint, without all that it belongs to. */
  opacity: number;
  /** All that it belongs to, the outermost first. */
  within: readonly PaintedWhole[];
}

/** What a node and its parts belong to; nothing more than its surroundings, where each of its parts is painted by itself. */
export function wholesAround(
  node: Node,
  around: readonly PaintedWhole[],
  mask: AreaMask | null = null,
): readonly PaintedWhole[] {
  const { opacity = 1, knockout, knockoutShape } = node;
  if (opacity === 1 && !mask && !knockout && !around.at(-1)?.knockout) return around;
  return [...around, { opacity, mask, knockout, hidesLess: knockoutShape }];
}

/**
 * How much each part adds to the color of a place that all of them cover; the rest comes from below. The parts are given and
 * answered from the lowest to the uppermost.
 */
export function sharesOf(parts: readonly PaintedPart[], lights: Lights = new Map(), depth = 0): number[] {
  const around = depth ? parts[0].within[depth - 1] : undefined;
  const shares: number[] = [];
  for (let from = 0; from < parts.length; ) {
    const whole = parts[from].within.at(depth);
    let to = from + 1;
    while (whole && to < parts.length && parts[to].within[depth] === whole) to++;
    const unfaded = whole ? sharesOf(parts.slice(from, to), lights, depth + 1) : [parts[from].opacity];
    const opacity = whole ? whole.opacity * (lights.get(whole) ?? 1) : 1;
    const shape = sum(unfaded);
    const hidden = around?.knockout ? shape * (whole?.hidesLess ? opacity : 1) : 0;
    const left = (1 - shape * opacity) * (1 - hidden);
    for (let i = 0; i < shares.length; i++) shares[i] *= left;
    shares.push(...unfaded.map(share => share * opacity));
    from = to;
  }
  return shares;
}

/**
 * With which opacities parts that are painted one after the other add such shares; null where opaque ones above them hide them,
 * whatever they have.
 */
export function opacitiesFor(shares: readonly number[]): (number | null)[] {
  const opacities: (number | null)[] = [];
  let left = 1;
  for (const share of shares.toReversed()) {
    opacities.unshift(left > NOTHING ? Math.min(1, share / left) : null);
    left -= share;
  }
  return opacities;
}

const NOTHING = 1e-6;

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
