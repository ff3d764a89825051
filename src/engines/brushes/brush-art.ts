import { getOrMake } from '../../base/get-or-make';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import { makeAnchor, subpathBounds, transformAnchors } from '../../core/geometry/curves';
import type { Anchor, Matrix, Rect, Subpath } from '../../core/geometry/types';
import { isGradientPaint } from '../paint/gradient';
import { dropGradientVector } from '../paint/gradient-edits';
import { transformPaint } from '../paint/transform-paint';
import type { ArtBrush, BrushArt, Colorize, StyledItem } from './brush';
import { colorizePaint } from './colorize';

/** Returns the bounds of all items including their strokes. */
export function brushArtBounds(items: readonly StyledItem[]): Rect {
  let [x0, y0, x1, y1] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { subpaths, stroke, strokeWidth = 0 } of items) {
    const reach = stroke && strokeWidth > 0 ? strokeWidth / 2 : 0;
    for (const { anchors, closed } of subpaths) {
      const box = subpathBounds(anchors, closed);
      if (!box) continue;
      x0 = Math.min(x0, box.x - reach);
      y0 = Math.min(y0, box.y - reach);
      x1 = Math.max(x1, box.x + box.w + reach);
      y1 = Math.max(y1, box.y + box.h + reach);
    }
  }
  return x0 <= x1 ? { x: x0, y: y0, w: x1 - x0, h: y1 - y0 } : { x: 0, y: 0, w: 1, h: 1 };
}

/** Returns the number of anchors in the artwork. */
export function anchorCount({ items }: BrushArt): number {
  let count = 0;
  for (const { subpaths } of items) for (const { anchors } of subpaths) count += anchors.length;
  return count;
}

/** Returns the length of oriented artwork along the path, which is never 0. */
export const artLength = ({ bounds }: BrushArt): number => Math.max(bounds.w, 1e-6);

/** Rotations that make the artwork's direction point to the right. */
const TURNS: { readonly [D in ArtBrush['direction']]?: Matrix } = {
  left: [-1, 0, 0, -1, 0, 0],
  down: [0, -1, 1, 0, 0, 0],
  up: [0, 1, -1, 0, 0, 0],
};

const turned = new WeakMap<BrushArt, Map<Matrix, BrushArt>>();

/** Returns the artwork rotated so that its direction along the path points to the right. Cached. */
export function orientedBrushArt(art: BrushArt, direction: ArtBrush['direction']): BrushArt {
  const turn = TURNS[direction];
  if (!turn) return art;
  const known = getOrMake(turned, art, () => new Map());
  let result = known.get(turn);
  if (!result) {
    const items = mapBrushArt(art, anchors => transformAnchors(anchors, turn), { strokeColor: null });
    known.set(turn, (result = { items, bounds: brushArtBounds(items) }));
  }
  return result;
}

export interface ArtColors {
  colorize?: Colorize;
  /** The color for colorization, or null to keep the original colors. */
  strokeColor: ColorFields | null;
}

/** Transforms an outline. Returns an empty list to leave it out. */
type MapAnchors = (anchors: Anchor[], closed: boolean) => Anchor[];

/** Transforms all outlines and gradients of brush artwork. */
export function mapBrushArt(
  art: BrushArt,
  map: MapAnchors,
  { colorize, strokeColor }: ArtColors,
  widthScale = 1,
): StyledItem[] {
  return art.items.flatMap(item => {
    const subpaths = item.subpaths.flatMap(({ anchors, closed }) => {
      const mapped = map(anchors, closed);
      return mapped.length ? { anchors: mapped, closed } : [];
    });
    if (!subpaths.length) return [];
    // The fill of a straight line is invisible, but would appear when the line is bent.
    const fill = item.subpaths.every(isStraightLine) ? null : item.fill;
    const mapped: StyledItem = {
      ...item,
      subpaths,
      fill: colorizePaint(placedPaint(fill, item, subpaths, map), colorize, strokeColor),
      stroke: colorizePaint(placedPaint(item.stroke, item, subpaths, map), colorize, strokeColor),
    };
    if (item.strokeWidth) mapped.strokeWidth = item.strokeWidth * widthScale;
    return mapped;
  });
}

/** Whether all points of a path lie on a straight line, so that it has no area. */
function isStraightLine({ anchors }: Subpath): boolean {
  const [{ x, y }] = anchors;
  const reach = (each: Anchor) => Math.hypot(each.x - x, each.y - y);
  const far = anchors.reduce((a, b) => (reach(b) > reach(a) ? b : a));
  const [dx, dy, length] = [far.x - x, far.y - y, reach(far)];
  const isBeside = (px: number, py: number) => Math.abs((px - x) * dy - (py - y) * dx) > 1e-6 * length;
  return !anchors.some(
    each => isBeside(each.x, each.y) || isBeside(each.ix, each.iy) || isBeside(each.ox, each.oy),
  );
}

/**
 * Transforms a gradient like the center of its artwork. If the artwork is bent almost into a ring, the
 * gradient is fitted to the result.
 */
function placedPaint(
  paint: Paint | null,
  item: StyledItem,
  placed: readonly Subpath[],
  map: MapAnchors,
): Paint | null {
  if (!isGradientPaint(paint)) return paint;
  const [from, to] = [item.subpaths, placed].map(subpaths =>
    brushArtBounds([{ subpaths: [...subpaths], fill: null, stroke: null }]),
  );
  const [w, h] = [Math.max(from.w, 1e-3), Math.max(from.h, 1e-3)];
  const [cx, cy] = [from.x + from.w / 2, from.y + from.h / 2];
  const line = (x0: number, y0: number, x1: number, y1: number) => {
    const ends = map([makeAnchor(x0, y0), makeAnchor(x1, y1)], false);
    return [ends[0], ends.at(-1)!];
  };
  const [left, right] = line(cx - w / 2, cy, cx + w / 2, cy);
  const [top, bottom] = line(cx, cy - h / 2, cx, cy + h / 2);
  if (!left || !top) return paint;
  const [along, across] = [
    Math.hypot(right.x - left.x, right.y - left.y),
    Math.hypot(bottom.x - top.x, bottom.y - top.y),
  ];
  if (Math.max(along, across) < Math.max(to.w, to.h) / 2) return dropGradientVector(paint);
  const [a, b] = [(right.x - left.x) / w, (right.y - left.y) / w];
  const [c, d] = [(bottom.x - top.x) / h, (bottom.y - top.y) / h];
  const [x, y] = [(left.x + right.x) / 2, (left.y + right.y) / 2];
  return transformPaint(paint, [a, b, c, d, x - a * cx - c * cy, y - b * cx - d * cy], from);
}

/**
 * Joins all copies of artwork into one item for each of its parts. This is faster to draw and avoids seams
 * between adjacent copies. Only valid if the paint order of the copies doesn't matter.
 */
export function joinCopies(copies: readonly StyledItem[][]): StyledItem[] {
  const [first = []] = copies;
  if (copies.some(({ length }) => length !== first.length)) return copies.flat();
  return first.map((item, i) => ({ ...item, subpaths: copies.flatMap(copy => copy[i].subpaths) }));
}

/** Whether all paints are solid colors, which don't depend on the bounds of the artwork. */
export function isPlainArt({ items }: BrushArt): boolean {
  return items.every(({ fill, stroke }) => [fill, stroke].every(paint => !paint || paint.type === 'solid'));
}
