import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { shownLayers } from '../../../core/editor/export-region';
import { flattenSubpath } from '../../../core/geometry/curves';
import { filledOutline } from '../../../core/geometry/filled-outline';
import type { Point, Subpath } from '../../../core/geometry/types';
import { rawSubpaths } from '../../../core/live/path-effects';
import { textOutlineItems } from '../../../core/text/text-outlines';
import { GeomOp, type GeomShape } from '../../../engines/geometry/geometry-codec';
import { nodeArrowheadPaths } from '../../../engines/paint/arrowheads';
import { unbakedLine } from '../../baked-document';
import { areaOf, common, lineOfMask, outlinesOf, strokedSubpaths, wideLineArea } from './areas';
import { clipPolylineInside } from './cut-lines';
import { DXF_TOLERANCE, polylineOf } from './flat-lines';

const DEEPEST = 64;

/** The shapes of a path, as far as its own outlines don't do. */
export interface PathShapes {
  /** What clipping masks leave of the path, with its stroke as open lines; null if they don't cut it. */
  cut: { fill: Subpath[]; lines: Point[][]; arrowheads: Subpath[] } | null;
  /** The fill of an uncut path, if overlapping parts would otherwise become holes. */
  united?: Subpath[];
  /** The visible area of the stroke, if it is wider than any lineweight. */
  lineArea?: Subpath[];
}

/** A clipping mask, or the intersection of several ones. */
export interface ClipRegion {
  shape: GeomShape;
  polygons: Point[][];
}

/** What clipping masks leave of a document, by node id. */
export interface ClippedArtwork {
  paths: Map<string, PathShapes>;
  /** The outlines in which images are visible. */
  images: Map<string, Point[][]>;
  /** The areas in which texts are visible. Only applied to texts that are written as outlines. */
  texts: Map<string, ClipRegion>;
  /** The groups whose clipping masks were applied. */
  groups: Set<string>;
}

/**
 * Cuts artwork at its clipping masks, which the format doesn't support. Done before anything is written, since
 * the geometry engine is asynchronous.
 */
export async function clipArtwork(view: DocumentView): Promise<ClippedArtwork> {
  const clipped = { paths: new Map(), images: new Map(), texts: new Map(), groups: new Set<string>() };
  for (const id of shownLayers(view)) await clipInside(view, view.get(id), null, clipped, 0);
  return clipped;
}

async function clipInside(
  view: DocumentView,
  node: Node | undefined,
  region: ClipRegion | null,
  clipped: ClippedArtwork,
  depth: number,
): Promise<void> {
  if (!node || node.hidden || depth > DEEPEST) return;
  if (node.type === 'path' || node.type === 'compound') {
    const shapes = await pathShapes(view, node, region);
    if (shapes.cut || shapes.united || shapes.lineArea) clipped.paths.set(node.id, shapes);
    return;
  }
  if (region && node.type === 'image') clipped.images.set(node.id, region.polygons);
  if (region && node.type === 'text') clipped.texts.set(node.id, region);
  let [inner, children] = [region, node.children ?? []];
  if (node.type === 'group' && node.clip && children.length) {
    const clipping = view.get(children.at(-1)!);
    const mask = await maskShape(view, clipping, 0);
    await clipInside(view, lineOfMask(clipping) ?? undefined, region, clipped, depth + 1);
    if (mask) {
      inner = await narrowed(region, mask);
      clipped.groups.add(node.id);
    }
    children = children.slice(0, -1);
  }
  for (const id of children) await clipInside(view, view.get(id), inner, clipped, depth + 1);
}

async function pathShapes(view: DocumentView, node: Node, region: ClipRegion | null): Promise<PathShapes> {
  const area = await wideLineArea(view, node);
  const lineArea = area && region ? await cutTo(region, area) : area;
  if (region && !liesWithin(view, node, region)) return { cut: await cutPath(view, node, region), lineArea };
  const united = mayOverlap(node) ? await outlinesOf(GeomOp.UNITE, [areaOf(view, node)]) : undefined;
  return { cut: null, united, lineArea };
}

/**
 * Returns whether overlapping parts of a fill would become holes, since hatches only support the even-odd
 * rule.
 */
function mayOverlap(node: Node): boolean {
  return node.type === 'compound' && !!node.fill && node.fillRule !== 'evenodd' && node.children.length > 1;
}

/** Returns the area of a mask; null if it has no outlines, such as a text whose font can't be read. */
async function maskShape(
  view: DocumentView,
  mask: Node | undefined,
  depth: number,
): Promise<GeomShape | null> {
  if (!mask || mask.hidden || depth > DEEPEST) return null;
  if (mask.type === 'path' || mask.type === 'compound') {
    const shape = areaOf(view, mask);
    return shape.subpaths.length ? shape : null;
  }
  if (mask.type === 'text') {
    const letters = await textOutlineItems(mask).catch(() => []);
    return letters.length ? { subpaths: letters.flatMap(({ contours }) => contours), filled: true } : null;
  }
  const parts: GeomShape[] = [];
  for (const id of mask.children ?? []) {
    const part = await maskShape(view, view.get(id), depth + 1);
    if (part) parts.push(part);
  }
  return parts.length ? { subpaths: await outlinesOf(GeomOp.UNITE, parts), filled: true } : null;
}

/** Returns the intersection of a region and a mask. */
async function narrowed(region: ClipRegion | null, own: GeomShape): Promise<ClipRegion> {
  // Removes overlaps first, since lines are clipped by the nonzero rule and images by the even-odd rule.
  const sorted = region
    ? await common(region.shape, own)
    : own.evenodd || own.subpaths.length > 1
      ? await outlinesOf(GeomOp.UNITE, [own])
      : null;
  const shape = sorted ? { subpaths: sorted, filled: true } : own;
  const polygons = shape.subpaths.map(({ anchors }) => flattenSubpath(anchors, true, DXF_TOLERANCE));
  return { shape, polygons: polygons.filter(({ length }) => length > 2) };
}

/** Returns whether a mask leaves a path uncut. It then remains closed and keeps its curves. */
function liesWithin(view: DocumentView, node: Node, region: ClipRegion): boolean {
  // With several mask outlines, the edge alone doesn't tell which parts of the fill are visible.
  if ((node.fill && region.polygons.length !== 1) || nodeArrowheadPaths(unbakedLine(node)).length)
    return false;
  return rawSubpaths(view, node).every(subpath => {
    const { anchors, closed } = node.fill ? filledOutline(subpath) : subpath;
    return staysWhole(polylineOf(anchors, closed), region);
  });
}

function staysWhole(line: readonly Point[], { polygons }: ClipRegion): boolean {
  const runs = clipPolylineInside(line, polygons);
  // Where a line is cut, it ends in a new point.
  return runs.length === 1 && runs[0][0] === line[0] && runs[0].at(-1) === line.at(-1);
}

/** Returns the part of an area inside a region. */
export const cutTo = ({ shape }: ClipRegion, subpaths: Subpath[]) =>
  common(shape, { subpaths, filled: true });

async function cutPath(
  view: DocumentView,
  node: Node,
  region: ClipRegion,
): Promise<NonNullable<PathShapes['cut']>> {
  const shape = areaOf(view, node);
  const fill = node.fill && shape.subpaths.length ? await common(region.shape, shape) : [];
  if (!node.stroke || !(node.strokeWidth! > 0)) return { fill, lines: [], arrowheads: [] };
  const lines = strokedSubpaths(view, node).flatMap(({ anchors, closed }) =>
    clipPolylineInside(polylineOf(anchors, closed), region.polygons),
  );
  const heads = nodeArrowheadPaths(unbakedLine(node));
  return { fill, lines, arrowheads: heads.length ? await cutTo(region, heads) : [] };
}
