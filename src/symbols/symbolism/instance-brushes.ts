import { clamp } from '../../base/numbers';
import { normalizeAngle } from '../../core/bounds/rects';
import { type Patches, transformNode } from '../../core/bounds/transform-nodes';
import type { DocumentView } from '../../core/document/document-view';
import type { Effect, StyleFields } from '../../core/document/node';
import type { SymbolInstance } from '../../core/document/symbol-records';
import {
  IDENTITY_MATRIX,
  matrixScaleFactor,
  rotateMatrix,
  scaleMatrix,
  translateMatrix,
} from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';
import { mixColors } from '../../engines/paint/color';
import type { BrushedInstance } from './instance-field';
import type { SymbolismMethod } from './symbolism-options';

/** The input of a brush for one step of a stroke. */
export interface BrushStep {
  doc: DocumentView;
  items: readonly BrushedInstance[];
  /** The center of the brush. */
  at: Point;
  amount: number;
  /** Reverses the effect. */
  alt: boolean;
  /** The last direction of the pointer. */
  dir: Point | null;
  method: SymbolismMethod;
  /** Returns a random number from 0 to 1. */
  random(): number;
}

/** The minimum scale for the sizer. */
const LEAST_SCALE = 0.02;
const LEAST_OPACITY = 0.05;
const NEGLIGIBLE = 1e-6;

export function instanceScale({ transform = IDENTITY_MATRIX as Matrix }: SymbolInstance): number {
  return matrixScaleFactor(transform) || 1;
}

/** Returns the rotation of an instance in degrees. */
export function instanceAngle({ transform = IDENTITY_MATRIX as Matrix }: SymbolInstance): number {
  return degreesOf({ x: transform[0], y: transform[1] });
}

/** Returns the weighted average of a value under the brush. Instances near the center count more. */
export function average(
  items: readonly BrushedInstance[],
  measure: (node: SymbolInstance) => number,
): number | null {
  const weight = items.reduce((sum, { w }) => sum + w, 0);
  return weight ? items.reduce((sum, { node, w }) => sum + measure(node) * w, 0) / weight : null;
}

export const opacityOf = ({ opacity = 1 }: SymbolInstance): number => opacity;

/** Moves instances to the center of the brush or away from it. */
export function scrunch({ doc, items, at, amount, alt, method, random }: BrushStep): Patches {
  const patches: Patches = new Map();
  for (const { node, c, w } of items) {
    const share = Math.min(0.5, amount * w) * (alt ? -1 : 1) * (method === 'random' ? 0.5 + random() : 1);
    transformNode(doc, node, translateMatrix((at.x - c.x) * share, (at.y - c.y) * share), {}, patches);
  }
  return patches;
}

/** Scales instances, or brings them closer to their average size. */
export function resize({ doc, items, amount, alt, method, random }: BrushStep): Patches {
  const patches: Patches = new Map();
  const common = method === 'average' ? average(items, instanceScale) : null;
  for (const { node, c, w } of items) {
    const scale = instanceScale(node);
    const growth = 1 + amount * w * (method === 'random' ? 2 * random() : 1);
    const factor =
      common === null
        ? alt
          ? 1 / growth
          : growth
        : 1 + ((common - scale) / scale) * Math.min(1, amount * w * 2);
    if (!(factor > 0) || Math.abs(factor - 1) < NEGLIGIBLE || scale * factor < LEAST_SCALE) continue;
    transformNode(doc, node, scaleMatrix(factor, factor, c.x, c.y), {}, patches);
  }
  return patches;
}

/** Rotates instances in the direction of the pointer, or closer to their average angle. */
export function spin({ doc, items, amount, dir, method, random }: BrushStep): Patches {
  const patches: Patches = new Map();
  const target = method === 'average' ? average(items, instanceAngle) : dir && degreesOf(dir);
  for (const { node, c, w } of items) {
    let turn = 0;
    if (method === 'random') turn = (random() - 0.5) * 60 * amount * w;
    else if (target !== null)
      turn = normalizeAngle(target - instanceAngle(node)) * Math.min(1, amount * w * 2);
    if (Math.abs(turn) >= NEGLIGIBLE) transformNode(doc, node, rotateMatrix(turn, c.x, c.y), {}, patches);
  }
  return patches;
}

/** Tints instances gradually, or removes their tint. */
export function stain({ items, amount, alt, method, random }: BrushStep, color: string): Patches {
  const patches: Patches = new Map();
  for (const { node, w } of items) {
    const old = node.tint ?? { color, amount: 0 };
    const share = Math.min(1, amount * w) * (method === 'random' ? 2 * random() : 1);
    if (alt) {
      if (!node.tint) continue;
      const rest = Math.max(0, old.amount - share);
      patches.set(node.id, { tint: rest > 0.001 ? { ...old, amount: rest } : undefined });
      continue;
    }
    const sum = Math.min(1, old.amount + share);
    const isSame = !old.amount || old.color.toLowerCase() === color.toLowerCase();
    if (!sum || (isSame && sum === old.amount)) continue;
    const mixed = isSame ? color : mixColors(old.color, color, Math.min(1, share / sum));
    patches.set(node.id, { tint: { color: mixed, amount: sum } });
  }
  return patches;
}

/** Makes instances more transparent or opaque, or brings them closer to their average opacity. */
export function screen({ items, amount, alt, method, random }: BrushStep): Patches {
  const patches: Patches = new Map();
  const common = method === 'average' ? average(items, opacityOf) : null;
  for (const { node, w } of items) {
    const old = opacityOf(node);
    const share = Math.min(1, amount * w) * 0.6 * (method === 'random' ? 2 * random() : 1);
    const changed = alt
      ? old + share
      : common === null
        ? old - share
        : old + (common - old) * Math.min(1, 3 * share) - 0.25 * share;
    const opacity = clamp(changed, LEAST_OPACITY, 1);
    if (Math.abs(opacity - old) > NEGLIGIBLE) patches.set(node.id, { opacity });
  }
  return patches;
}

export interface InstanceStyle {
  style: Partial<StyleFields>;
  effects: Effect[];
}

/**
 * Gives some of the instances a style and its effects in place of theirs, more likely those near the center,
 * or removes them.
 */
export function restyle(
  { items, amount, alt, random }: BrushStep,
  { style, effects }: InstanceStyle,
): Patches {
  const patches: Patches = new Map();
  for (const { node, w } of items) {
    if (random() >= Math.min(1, amount * w * 3) && w < 0.95) continue;
    if (!alt && node.style !== style) patches.set(node.id, { style, effects });
    else if (alt && node.style) patches.set(node.id, { style: undefined, effects: [] });
  }
  return patches;
}

function degreesOf({ x, y }: Point): number {
  return (Math.atan2(y, x) * 180) / Math.PI;
}
