import type { Node, StyleFields } from '../../../core/document/node';
import { ellipseAnchors } from '../../../core/geometry/shapes';
import type { Point, Subpath } from '../../../core/geometry/types';
import { strokeAnchorsOf } from '../../../engines/paint/arrowheads';
import {
  cornerAlignedDash,
  type DashPattern,
  dashedLength,
  dashPatternOf,
} from '../../../engines/paint/dash-alignment';
import { polylineOf } from './flat-lines';
import { formatDxfNumber } from './line-writer';
import { uniqueName } from './names';

/** Beyond this many dashes of a line, a pattern that isn't fitted to its corners does. */
export const MOST_DASHES = 10_000;

/** A pattern of dashes as a file names it. */
export interface DxfLineType {
  name: string;
  /** In drawing units: dashes above 0, gaps below, 0 for dots. */
  elements: number[];
}

/** Old files have no longer names; there is room for a number behind them. */
const LONGEST_OLD = 28;

/** The line types of a file, one for each pattern that its objects have. */
export class LineTypes {
  readonly all: DxfLineType[] = [];
  private readonly byElements = new Map<string, DxfLineType>();
  private readonly names = new Set<string>();

  /** The name of the type for a pattern; nothing for solid lines. */
  nameOf(dash: readonly number[] | undefined, scale: number): string | undefined {
    const elements = dashElements(dash ?? [], scale);
    if (!elements) return undefined;
    const key = elements.map(length => formatDxfNumber(length)).join('_');
    let type = this.byElements.get(key);
    if (!type) {
      // Drawings that are put together keep the first of two types with one name.
      const name = `Dashes_${key.replace(/-/g, '').replace(/\./g, '-')}`;
      type = { name: uniqueName(name.slice(0, LONGEST_OLD), this.names), elements };
      this.byElements.set(key, type);
      this.all.push(type);
    }
    return type.name;
  }
}

function dashElements(dash: readonly number[], scale: number): number[] | null {
  const pattern = dash.length % 2 ? [...dash, ...dash] : dash;
  const elements: number[] = [];
  for (const [i, length] of pattern.entries()) {
    if (i % 2 === 0) elements.push(length * scale);
    else if (length > 0) elements.push(-length * scale);
    // Without a gap between them, two dashes are one.
    else if (i + 1 < pattern.length) elements.push(elements.pop()! + pattern[i + 1] * scale);
  }
  return elements.some(length => length < 0) ? elements : null;
}

/** The dashes of a line as they are seen: round and square ends reach into the gaps, and may close all of them. */
export function seenDashes({ dash, strokeCap = 'butt', strokeWidth = 0 }: Partial<StyleFields>) {
  const gaps = dash?.filter((_, i) => i % 2 || dash.length % 2) ?? [];
  // Between round ends, notches are left at both edges of the line.
  const reach = { butt: 0, round: 0.7, square: 1 }[strokeCap] * strokeWidth;
  return gaps.every(gap => gap < reach) ? undefined : dash;
}

/** Drawings can't fit dashes to corners: the dashes of such a line; null for any other. */
export function fittedDashes(node: Node): Point[][] | null {
  const pattern = seenDashes(node) && cornerAlignedDash(node);
  if (!pattern || node.type !== 'path') return null;
  const anchors = strokeAnchorsOf(node)!;
  const points = polylineOf(anchors, node.closed);
  // Its straight pieces are a little shorter than the curve that the pattern is fitted to.
  let length = 0;
  for (let i = 1; i < points.length; i++)
    length += Math.hypot(points[i].x - points[i - 1].x, points[i].y - points[i - 1].y);
  const share = length / dashedLength(anchors, node.closed) || 1;
  const dash = pattern.dash.map(each => each * share);
  return dashedPieces(points, { dash, offset: pattern.offset * share }, MOST_DASHES);
}

/** Each dash of a line, for those that can't stay whole; null for solid ones. */
export function dashesOf(node: Node, subpaths: readonly Subpath[]): Point[][] | null {
  const [fitted, pattern] = [fittedDashes(node), seenDashes(node) && dashPatternOf(node)];
  if (fitted || !pattern) return fitted;
  const dashes: Point[][] = [];
  for (const { anchors, closed } of subpaths) {
    const own = dashedPieces(polylineOf(anchors, closed), pattern, MOST_DASHES);
    if (!own) return null;
    dashes.push(...own);
  }
  return dashes;
}

/** Whether a dash is a dot: a line without a length, which no drawing shows and no machine cuts. */
export const isDot = ([first, ...others]: readonly Point[]): boolean =>
  others.every(({ x, y }) => Math.hypot(x - first.x, y - first.y) < 1e-6);

/** The circle that is seen of a dot whose line has round ends. */
export const dotAt = ({ x, y }: Point, size: number): Subpath => ({
  anchors: ellipseAnchors(x - size / 2, y - size / 2, size, size),
  closed: true,
});

/** Cuts a line into its dashes; null where these are more than `most`. */
export function dashedPieces(
  points: readonly Point[],
  { dash, offset }: DashPattern,
  most: number,
): Point[][] | null {
  const period = dash.reduce((sum, length) => sum + length, 0);
  if (!(period > 0) || points.length < 2) return null;
  const pattern = dash.length % 2 ? [...dash, ...dash] : dash;
  let entry = 0;
  let left = pattern[0] - (((offset % (2 * period)) + 2 * period) % (2 * period));
  const pieces: Point[][] = [];
  if (!left && !pattern[0]) pieces.push([points[0], points[0]]);
  while (left <= 0) left += pattern[(entry = (entry + 1) % pattern.length)];
  let piece: Point[] | null = entry % 2 ? null : [points[0]];
  for (let i = 1; i < points.length; i++) {
    const [from, to] = [points[i - 1], points[i]];
    const length = Math.hypot(to.x - from.x, to.y - from.y);
    let at = 0;
    // A dot where the line ends is no second one where a closed line begins.
    while (length - at - left > 1e-6) {
      at += left;
      const cut = {
        x: from.x + ((to.x - from.x) * at) / length,
        y: from.y + ((to.y - from.y) * at) / length,
      };
      if (piece) pieces.push([...piece, cut]);
      if (pieces.length > most) return null;
      piece = piece ? null : [cut];
      entry = (entry + 1) % pattern.length;
      left = pattern[entry];
    }
    left -= length - at;
    piece?.push(to);
  }
  if (!piece || piece.length < 2) return pieces;
  // The dash around the point where a closed line begins is one.
  const [start, end] = [points[0], points[points.length - 1]];
  const isWhole = pieces.length > 0 && pieces[0][0] === start && start.x === end.x && start.y === end.y;
  if (isWhole) pieces[0] = [...piece, ...pieces[0].slice(1)];
  else pieces.push(piece);
  return pieces;
}
