import { isPathOrCompound } from '../../../core/document/appearance';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { flattenSubpath, makeAnchor } from '../../../core/geometry/curves';
import type { Point, Subpath } from '../../../core/geometry/types';
import { textOutlineItems } from '../../../core/text/text-outlines';
import { GeomOp } from '../../../engines/geometry/geometry-codec';
import { type Area, areaOf, outlinesOf } from './areas';
import { clipPolylineInside } from './cut-lines';
import { DXF_TOLERANCE, polylineOf } from './flat-lines';

/** The area that clipping masks leave visible. Its outlines don't overlap. */
export interface ClipRegion {
  shape: Area;
  polygons: Point[][];
}

/** Returns the area inside a mask and inside the masks around it; null if the mask has no outlines. */
export async function clipRegion(
  view: DocumentView,
  mask: Node | undefined,
  around: ClipRegion | null,
): Promise<ClipRegion | null> {
  const own = await maskArea(view, mask);
  if (!own) return null;
  let shape = own;
  if (around) shape = { subpaths: await outlinesOf(GeomOp.INTERSECT, [around.shape, own]), filled: true };
  else if (own.evenodd || own.subpaths.length > 1) shape = await united([own]);
  const polygons = shape.subpaths.map(({ anchors }) => flattenSubpath(anchors, true, DXF_TOLERANCE));
  return { shape, polygons: polygons.filter(({ length }) => length > 2) };
}

async function maskArea(view: DocumentView, mask: Node | undefined): Promise<Area | null> {
  if (!mask || mask.hidden) return null;
  if (isPathOrCompound(mask)) {
    const area = areaOf(view, mask);
    return area.subpaths.length ? area : null;
  }
  if (mask.type === 'text') {
    // Fonts that can't be read have no outlines.
    const letters = await textOutlineItems(mask).catch(() => []);
    return letters.length ? { subpaths: letters.flatMap(({ contours }) => contours), filled: true } : null;
  }
  const parts: Area[] = [];
  for (const id of mask.children ?? []) {
    const part = await maskArea(view, view.get(id));
    if (part) parts.push(part);
  }
  return parts.length ? united(parts) : null;
}

async function united(areas: readonly Area[]): Promise<Area> {
  return { subpaths: await outlinesOf(GeomOp.UNITE, areas), filled: true };
}

/** An area to fill, and the lines of its stroke. */
export interface Outlines {
  area: Area;
  lines: Subpath[];
}

/**
 * Returns what a region shows of outlines. Parts of an area that overlap are united, since hatches would show
 * holes there. Without fills, a clipped area gets a closed outline, along which machines can cut.
 */
export async function visibleOutlines(
  outlines: Outlines,
  region: ClipRegion | null,
  fills: boolean,
): Promise<Outlines> {
  const { area, lines } = outlines;
  if (!region || liesWithin(outlines, region)) {
    const mayOverlap = !area.evenodd && area.subpaths.length > 1;
    return mayOverlap ? { area: await united([area]), lines } : outlines;
  }
  const subpaths = area.subpaths.length ? await outlinesOf(GeomOp.INTERSECT, [region.shape, area]) : [];
  if (subpaths.length && !fills) return { area: { subpaths }, lines: subpaths };
  const runs = lines.flatMap(({ anchors, closed }) =>
    clipPolylineInside(polylineOf(anchors, closed), region.polygons),
  );
  const open = runs.map(run => ({ anchors: run.map(({ x, y }) => makeAnchor(x, y)), closed: false }));
  return { area: { subpaths }, lines: open };
}

/** Returns whether a region leaves outlines uncut. They then stay closed and keep their curves. */
function liesWithin({ area: { subpaths }, lines }: Outlines, { polygons }: ClipRegion): boolean {
  // With several outlines of the region, the edge alone doesn't tell which parts of an area are visible.
  if (subpaths.length && polygons.length !== 1) return false;
  return (subpaths.length ? subpaths : lines).every(({ anchors, closed }) => {
    const line = polylineOf(anchors, closed);
    const runs = clipPolylineInside(line, polygons);
    // Where a line is cut, it ends in a new point.
    return runs.length === 1 && runs[0][0] === line[0] && runs[0].at(-1) === line.at(-1);
  });
}
