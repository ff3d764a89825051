import type { ColorFields } from '../../core/document/paint-types';
import { subpathBounds, transformAnchors } from '../../core/geometry/curves';
import type { Anchor, Matrix, Rect } from '../../core/geometry/types';
import type { ArtBrush, BrushArt, Colorize, StyledItem } from '../model/brush';
import { colorizePaint } from './colorize';

/** The box of all items with their strokes. */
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

/** How many anchors one copy of the artwork has. */
export function anchorCount({ items }: BrushArt): number {
  let count = 0;
  for (const { subpaths } of items) for (const { anchors } of subpaths) count += anchors.length;
  return count;
}

/** Turns artwork whose length runs another way so that it runs to the right. */
const TURNS: { readonly [D in ArtBrush['direction']]?: Matrix } = {
  left: [-1, 0, 0, -1, 0, 0],
  down: [0, -1, 1, 0, 0, 0],
  up: [0, 1, -1, 0, 0, 0],
};

const turned = new WeakMap<BrushArt, Map<Matrix, BrushArt>>();

/** The artwork turned so that what runs along a path runs to the right. */
export function orientedBrushArt(art: BrushArt, direction: ArtBrush['direction'] = 'right'): BrushArt {
  const turn = TURNS[direction];
  if (!turn) return art;
  let known = turned.get(art);
  if (!known) turned.set(art, (known = new Map()));
  let result = known.get(turn);
  if (!result) {
    const items = art.items.map(item => ({
      ...item,
      subpaths: item.subpaths.map(({ anchors, closed }) => ({
        anchors: transformAnchors(anchors, turn),
        closed,
      })),
    }));
    known.set(turn, (result = { items, bounds: brushArtBounds(items) }));
  }
  return result;
}

export interface ArtColors {
  colorize?: Colorize;
  /** The colour that the artwork takes on; null leaves it as it is. */
  strokeColor: ColorFields | null;
}

/** The artwork of a brush with each outline put in its place by `map`, which answers nothing for one that is left out. */
export function mapBrushArt(
  art: BrushArt,
  map: (anchors: Anchor[], closed: boolean) => Anchor[],
  { colorize, strokeColor }: ArtColors,
  widthScale = 1,
): StyledItem[] {
  return art.items.flatMap(item => {
    const subpaths = item.subpaths.flatMap(({ anchors, closed }) => {
      const mapped = map(anchors, closed);
      return mapped.length ? { anchors: mapped, closed } : [];
    });
    if (!subpaths.length) return [];
    const mapped: StyledItem = {
      ...item,
      subpaths,
      fill: colorizePaint(item.fill, colorize, strokeColor),
      stroke: colorizePaint(item.stroke, colorize, strokeColor),
    };
    if (item.strokeWidth) mapped.strokeWidth = item.strokeWidth * widthScale;
    return mapped;
  });
}

/**
 * All copies of artwork as one piece for each of its items: it is drawn much faster, and shows no seams between copies
 * that touch. For copies that may as well be painted item by item.
 */
export function joinCopies(copies: readonly StyledItem[][]): StyledItem[] {
  const [first = []] = copies;
  if (copies.some(({ length }) => length !== first.length)) return copies.flat();
  return first.map((item, i) => ({ ...item, subpaths: copies.flatMap(copy => copy[i].subpaths) }));
}

/** Whether all paints of the artwork are plain colours, which need no measure of what they paint. */
export function isPlainArt({ items }: BrushArt): boolean {
  return items.every(({ fill, stroke }) => [fill, stroke].every(paint => !paint || paint.type === 'solid'));
}
