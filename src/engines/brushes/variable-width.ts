import { clamp } from '../../base/numbers';
import type { Paint } from '../../core/document/paint-types';
import { signedArea } from '../../core/geometry/curves';
import type { Subpath } from '../../core/geometry/types';
import type { StyledItem } from './brush';
import { fitOutlinePolygon } from './fit-outline';
import type { Spine } from './spine';
import { type StrokeAttributes, strokeSpines } from './stroke-attributes';
import { type OffsetFunction, type OutlinePolygon, strokeOutline } from './stroke-outline';
import { type WidthProfile, widthProfileAt, widthProfileMaxFactor } from './width-profile';

/** Converts strokes with a width profile to filled outlines. Arrowheads are added unchanged. */
export function variableWidthOutline(
  subpaths: readonly Subpath[],
  attributes: StrokeAttributes,
  { arrows = [], dash }: { arrows?: readonly Subpath[]; dash?: readonly number[] | null } = {},
): StyledItem[] {
  const { stroke, strokeWidth = 0, strokeCap, strokeJoin, miterLimit, dashOffset, widthProfile } = attributes;
  if (!stroke || !(strokeWidth > 0)) return [];
  const half = strokeWidth / 2;
  const widthsAt = widthProfileAt(widthProfile);
  const maxWidth = strokeWidth * widthProfileMaxFactor(widthProfile);
  const polygons = strokeSpines(subpaths).flatMap(({ subpath, spine }) => {
    const { length } = spine;
    const aligned = alignedSide(subpath, attributes);
    const offset: OffsetFunction = (side, s, nx, ny) => {
      const { l, r } = widthsAt(s / length);
      const factor = aligned ? (side === aligned ? l + r : 0) : side === 'l' ? l : r;
      return { x: nx * factor * half, y: ny * factor * half };
    };
    const ranges = dash?.length
      ? dashesOn(spine, dash, dashOffset, (strokeCap ?? 'butt') !== 'butt')
      : [null];
    return ranges.flatMap(range =>
      strokeOutline(spine, {
        offset,
        cap: strokeCap ?? 'butt',
        join: strokeJoin ?? 'miter',
        miterLimit: miterLimit ?? 10,
        range,
        maxWidth: aligned ? 2 * maxWidth : maxWidth,
        stops: profileStops(widthProfile, length),
      }),
    );
  });
  const outline = outlineItem(polygons, stroke, maxWidth);
  const heads: StyledItem = { subpaths: [...arrows], fill: stroke, stroke: null, fillRule: 'nonzero' };
  return [...(outline ? [outline] : []), ...(arrows.length ? [heads] : [])];
}

/**
 * Returns the side of a closed path that contains the whole stroke if it is aligned inside or outside, or
 * null if it is centered.
 */
function alignedSide({ anchors, closed }: Subpath, { strokeAlign }: StrokeAttributes): 'l' | 'r' | null {
  if (!closed || !strokeAlign || strokeAlign === 'center') return null;
  const inside = signedArea(anchors) > 0 ? 'r' : 'l';
  if (strokeAlign === 'inside') return inside;
  return inside === 'r' ? 'l' : 'r';
}

/** Returns the distances along a path at which its width can change. */
export function profileStops(profile: WidthProfile | null | undefined, length: number): number[] {
  return (profile ?? []).map(({ t }) => t * length);
}

/**
 * Returns the dashes of a path. On closed paths, the last dash is joined with the first one if they touch.
 */
function dashesOn(
  { length, closed }: Spine,
  dash: readonly number[],
  offset: number | undefined,
  dots: boolean,
): [from: number, to: number][] {
  const ranges = dashRanges(length, dash, offset, dots);
  const last = ranges[ranges.length - 1];
  if (!closed || ranges.length < 2 || ranges[0][0] > 0 || last[1] < length) return ranges;
  return [...ranges.slice(1, -1), [last[0], length + ranges[0][1]]];
}

const MOST_DASHES = 10_000;
/** The length of a zero-length dash, so that round or square caps form a dot. */
const DOT = 1e-8;

/** Returns the painted parts of a dashed line. If there were too many dashes, the line stays solid. */
export function dashRanges(
  length: number,
  dash: readonly number[],
  offset = 0,
  dots = false,
): [from: number, to: number][] {
  const pattern = dash.length % 2 ? [...dash, ...dash] : dash;
  const period = pattern.reduce((sum, entry) => sum + entry, 0);
  if (!(period > 0)) return [[0, length]];
  const ranges: [number, number][] = [];
  let place = -(((offset % period) + period) % period);
  for (let i = 0; place < length; i++) {
    const entry = Math.max(0, pattern[i % pattern.length]);
    const end = place + entry;
    if (i % 2 === 0) {
      const [from, to] = [Math.max(0, place), Math.min(length, end)];
      if (to - from > 1e-9) ranges.push([from, to]);
      else if (dots && entry <= 1e-9 && place >= 0) ranges.push([Math.min(place, length - DOT), place + DOT]);
    }
    if (i >= 2 * MOST_DASHES) {
      if (ranges.length) ranges.push([Math.max(0, end), length]);
      break;
    }
    place = end;
  }
  return ranges;
}

/** Converts outlines to smooth curves with a common fill. */
export function outlineItem(
  polygons: readonly OutlinePolygon[],
  fill: Paint,
  maxWidth: number,
): StyledItem | null {
  // Thin strokes need more precision, since they are viewed at a higher zoom.
  const tolerance = clamp(maxWidth / 100, 0.005, 0.04);
  const subpaths = polygons.flatMap(({ pts }) => {
    const anchors = fitOutlinePolygon(pts, tolerance);
    return anchors.length > 2 || anchors.some(isBent) ? { anchors, closed: true } : [];
  });
  return subpaths.length ? { subpaths, fill, stroke: null, fillRule: 'nonzero' } : null;
}

const isBent = ({ x, y, ox, oy, ix, iy }: Subpath['anchors'][number]) =>
  ox !== x || oy !== y || ix !== x || iy !== y;
