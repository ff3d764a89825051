import type { Node } from '../../core/document/node';
import { subpathLength } from '../../core/geometry/curves';
import { strokeAnchorsOf } from './arrowheads';

/** Lengths of dashes and gaps in turn, and how far into them the stroke begins. */
export interface DashPattern {
  dash: number[];
  offset: number;
}

/**
 * Stretches a dash pattern so that it fits a path of a given length: a closed path carries whole repeats with a dash
 * around its first anchor, an open one has a dash at both ends. Null when there is nothing to fit.
 */
export function alignDashToCorners(
  dash: readonly number[],
  length: number,
  closed: boolean,
): DashPattern | null {
  const pattern = dash.length % 2 ? [...dash, ...dash] : [...dash];
  const period = pattern.reduce((sum, entry) => sum + entry, 0);
  if (!(length > 0) || !(period > 0)) return null;
  const first = pattern[0];
  const span = closed ? length : length + first;
  const repeats = Math.max(1, Math.round(span / period));
  const factor = span / (repeats * period);
  const stretched = scaled(pattern, factor);
  if (closed) return { dash: stretched, offset: stretched[0] / 2 };
  // As much of a dash is cut off at the start as at the end.
  const offset = (first + stretched[0] - period * factor) / 2;
  if (pattern.length === 2 && offset >= 0) return { dash: stretched, offset };
  // Otherwise the path begins with the first dash and ends with the last.
  const painted = repeats * period - pattern[pattern.length - 1];
  return { dash: scaled(pattern, length / (painted > 1e-9 ? painted : period)), offset: 0 };
}

/** The fitted pattern of a path that asks for one; compound paths and text keep theirs as it is. */
export function cornerAlignedDash(node: Node): DashPattern | null {
  if (node.type !== 'path' || node.dashAlign !== 'corners' || !node.dash?.length) return null;
  return alignDashToCorners(node.dash, subpathLength(strokeAnchorsOf(node)!, node.closed), node.closed);
}

/** The pattern that a node's stroke really has, or null for a solid line. */
export function dashPatternOf(node: Node): DashPattern | null {
  const fitted = cornerAlignedDash(node);
  if (fitted || !node.dash?.length) return fitted;
  return { dash: node.dash, offset: node.dashOffset || 0 };
}

function scaled(pattern: readonly number[], factor: number): number[] {
  return pattern.map(entry => entry * factor);
}
