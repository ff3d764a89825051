import { transformRectBounds } from '../../../../core/bounds/rects';
import type { StyleFields } from '../../../../core/document/node';
import { makeAnchor, subpathLength, subpathsBounds } from '../../../../core/geometry/curves';
import { filledOutline } from '../../../../core/geometry/filled-outline';
import { applyMatrix } from '../../../../core/geometry/matrix';
import type { Point, Rect, Subpath } from '../../../../core/geometry/types';
import { textOutlineItems } from '../../../../core/text/text-outlines';
import { GeomOp, type GeomShape } from '../../../../engines/geometry/geometry-codec';
import { layoutText } from '../../../../engines/type/layout/layout';
import { valuesEqual } from '../../../../engines/type/layout/styled-ranges';
import { outlinesOf, sizeOf, strokedArea } from '../areas';
import { type DxfExportItem, inkOf, type ShapeItem } from '../collect-items';
import { dashedPieces, MOST_DASHES } from '../dashes';
import { polylineOf } from '../flat-lines';
import { endsOtherwise, isWideLine } from '../wide-lines';
import type { AreaMask } from './area-masks';
import type { PaintedPart, PaintedWhole } from './shares';

/** What is painted in one color, or a picture or text. */
export interface Part extends PaintedPart {
  item: DxfExportItem;
  /** Of a shape; in half-transparent objects, a stroke in the color of its fill is one area with it. */
  paint?: 'fill' | 'stroke' | 'both';
  /** How much of it is seen where nothing lies over it. */
  alone: number;
  box: Rect | null;
  /** What it covers; absent of texts, which other programs set in fonts of their own. */
  area?: GeomShape;
  /** It would be darker where it lies over itself: each of its lines, and its fill, would be transparent by themselves. */
  isHeap?: boolean;
  /** The area is no longer all that is painted. */
  isCut?: boolean;
  /** It belongs to the opacity mask of this, and isn't painted itself. */
  masks?: PaintedWhole;
}

/** What an item consists of, from the lowest: its fill, where areas are written as such, and its stroke. */
export function partsOf(item: DxfExportItem, fills: boolean): Part[] {
  const { within } = item;
  const faded = within.reduce((product, { opacity }) => product * opacity, 1);
  const part = (alone: number, box: Rect | null, paint?: Part['paint']): Part => {
    return { item, within, paint, alone, opacity: alone / faded, box };
  };
  if (item.kind === 'image') return [part(item.opacity, subpathsBounds(frameOf(item)))];
  if (item.kind === 'text')
    return [part(item.opacity, transformRectBounds(layoutText(item.node).bounds, item.node.transform))];
  const { fill, stroke, subpaths, filled = subpaths } = item;
  const line = stroke && subpathsBounds(lineOf(item));
  const isOneArea = fill && valuesEqual(fill, stroke) && fill.opacity < 1 && fill.opacity === faded;
  if (fills && isOneArea && !item.lines && !hasDashes(item)) return [part(fill.opacity, line, 'both')];
  return [
    ...(fill && fills ? [part(fill.opacity, subpathsBounds(filled), 'fill')] : []),
    ...(stroke ? [part(stroke.opacity, line, 'stroke')] : []),
  ];
}

/** The parts of the opacity masks of all that some parts belong to. */
export async function maskParts(parts: readonly Part[]): Promise<Part[]> {
  const found: Part[] = [];
  for (const masks of new Set(parts.flatMap(({ within }) => within)))
    for (const item of masks.mask ? await maskShapes(masks.mask) : [])
      found.push(...partsOf(item, true).map(part => ({ ...part, masks })));
  return found;
}

/** What a mask is made of, with the outlines of its letters. */
async function maskShapes({ items }: AreaMask): Promise<ShapeItem[]> {
  const shapes = items.map(async (item): Promise<ShapeItem[]> => {
    if (item.kind === 'shape') return [item];
    const letters = await textOutlineItems(item.node);
    return letters.map(({ contours: subpaths, fill }) => {
      return {
        ...item,
        kind: 'shape',
        subpaths,
        fill: inkOf(fill, item.opacity),
        stroke: null,
        strokeWidth: 0,
      };
    });
  });
  return (await Promise.all(shapes)).flat();
}

/** Lines up to a point wide: nobody sees how they end. */
const THIN = 1.05;

/** Finds out what a part covers. */
export async function findArea(part: Part): Promise<void> {
  const { item, paint } = part;
  if (item.kind === 'image') part.area = { subpaths: frameOf(item), filled: true, evenodd: true };
  if (item.kind !== 'shape') return;
  const { filled = item.subpaths.map(filledOutline) } = item;
  const fill: GeomShape = { subpaths: filled, filled: true, evenodd: filled.length > 1 };
  const line = paint === 'fill' ? [] : await strokedArea(penOf(item), lineOf(item));
  part.isHeap = paint === 'both' || (mayBeHeap(part) && (isWide(item) || isCrowded(item, line)));
  if (paint === 'fill') part.area = fill;
  else if (paint === 'both') part.area = shapeOf(await outlinesOf(GeomOp.UNITE, [fill, shapeOf(line)]));
  else if (part.isHeap || !showsWhatIsBelow(part)) part.area = shapeOf(line);
}

/** Thin dashes aren't worth falling apart for what shows through them, unless they have to hide it. */
const showsWhatIsBelow = ({ item, masks, within }: Part): boolean =>
  (item as ShapeItem).strokeWidth < THIN &&
  hasDashes(item) &&
  !masks &&
  !within.some(whole => whole.knockout);

const shapeOf = (subpaths: Subpath[]): GeomShape => ({ subpaths, filled: true });

/** Whether a part is a half-transparent stroke of several lines, which may lie over each other. */
export const mayBeHeap = ({ paint, item, alone }: Part): boolean =>
  paint === 'stroke' && alone < 1 && lineOf(item as ShapeItem).length > 1;

/** Whether so much of thin lines lies over each other that it is seen; `area` is what they cover. */
function isCrowded(item: ShapeItem, area: readonly Subpath[]): boolean {
  const length = linesOf(item).reduce(
    (sum, line) => sum + subpathLength(straight(line, false).anchors, false),
    0,
  );
  return length * item.strokeWidth > 1.2 * sizeOf(area);
}

/** Whether a part can't be written as it is, even where all of it is seen: where other programs begin dashes, nobody knows. */
export const isRedrawn = (part: Part): boolean | undefined =>
  part.isCut || part.isHeap || (part.paint === 'stroke' && (hasDashes(part.item) || !isWide(part.item)));

/** Whether a part is a line as those of technical drawings, and has to stay one. */
export function staysLine({ paint, item, isHeap }: Part): boolean {
  if (paint !== 'stroke' || item.kind !== 'shape' || isWide(item) || isHeap) return false;
  return item.strokeWidth < THIN || !endsOtherwise(penOf(item), lineOf(item));
}

const isWide = (item: DxfExportItem): boolean => item.kind === 'shape' && isWideLine(item);

/** Whether the stroke of an item has yet to be cut into its dashes. */
export const hasDashes = (item: DxfExportItem) => item.kind === 'shape' && !item.lines && !!item.dash?.length;

/** The outlines that a picture shows in. */
function frameOf({ clip, node }: Extract<DxfExportItem, { kind: 'image' }>): Subpath[] {
  const { transform, width, height } = node;
  const corner = (x: number, y: number) => applyMatrix(transform, x, y);
  const whole = [corner(0, 0), corner(width, 0), corner(width, height), corner(0, height)];
  return (clip ?? [whole]).map(points => straight(points, true));
}

const straight = (points: readonly Point[], closed: boolean): Subpath => {
  return { anchors: points.map(({ x, y }) => makeAnchor(x, y)), closed };
};

/** Where the stroke of an item runs. */
export const lineOf = ({ lines, subpaths }: ShapeItem): Subpath[] =>
  lines?.map(line => straight(line, false)) ?? subpaths;

function penOf(item: ShapeItem): Partial<StyleFields> {
  const { ends: { strokeCap, strokeJoin, miterLimit } = {}, strokeWidth, dashOffset } = item;
  const dashes = hasDashes(item) && { dash: [...item.dash!], dashOffset };
  return { strokeCap, strokeJoin, miterLimit, strokeWidth, ...dashes };
}

/** The stroke of an item as lines: its dashes, where it has any. */
export function linesOf(item: ShapeItem): Point[][] {
  const { dash, dashOffset: offset = 0 } = item;
  const lines = item.lines ?? item.subpaths.map(({ anchors, closed }) => polylineOf(anchors, closed));
  if (!hasDashes(item)) return lines;
  return lines.flatMap(line => dashedPieces(line, { dash: [...dash!], offset }, MOST_DASHES) ?? [line]);
}
