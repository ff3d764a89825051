import { multiplyMatrix, rotateMatrix, scaleMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Anchor, Matrix, Point, Subpath } from '../../../core/geometry/types';
import { parseTransformList } from '../../../engines/svg/transform-list';
import { viewBoxTransform } from '../../../engines/svg/view-box';
import { isCutOff } from './computed-style';
import { styleWhereDefined } from './defined-style';
import { Lengths, type Steps, type SvgSource, viewBoxOf, type WalkContext } from './svg-source';

type Place = 'start' | 'mid' | 'end';

/** A point of an outline, with the directions of the incoming and outgoing line in degrees. */
interface Vertex extends Point {
  incoming: number | null;
  outgoing: number | null;
}

const PLACES: readonly Place[] = ['start', 'mid', 'end'];

interface PlacedMarker {
  place: Place;
  marker: Element;
}

/** Returns the markers of a shape with the given style. */
export function markersOf(source: SvgSource, { style, useStack }: WalkContext): PlacedMarker[] {
  if (!style['marker-start'] && !style['marker-mid'] && !style['marker-end']) return [];
  const markers = PLACES.flatMap(place => {
    const marker = source.referenced(style[`marker-${place}`], 'marker');
    return marker ? [{ place, marker }] : [];
  });
  return markers.some(({ marker }) => useStack.has(marker)) ? [] : markers;
}

/** Converts the markers of a shape. The outlines are in its user space. */
export function* convertMarkers(
  source: SvgSource,
  markers: readonly PlacedMarker[],
  subpaths: readonly Subpath[],
  context: WalkContext,
): Steps<string[]> {
  const vertices = subpaths.flatMap(verticesOf);
  const ids: string[] = [];
  for (const { place, marker } of markers) {
    const shown = place === 'start' ? [0, 1] : place === 'end' ? [-1] : [1, -1];
    for (const vertex of vertices.slice(...shown)) {
      const made = yield* drawMarker(source, marker, place, vertex, context);
      if (made) ids.push(made);
    }
  }
  return ids;
}

function* drawMarker(
  source: SvgSource,
  marker: Element,
  place: Place,
  vertex: Vertex,
  context: WalkContext,
): Steps<string | null> {
  const style = styleWhereDefined(source, marker);
  if (style.display === 'none') return null;
  const given = (name: string) => marker.getAttribute(name);
  const around = new Lengths(context, context.style);
  const isFree = given('markerUnits') === 'userSpaceOnUse';
  const scale = isFree ? 1 : around.diagonal(context.style['stroke-width'], 1);
  const [width, height] = [around.x(given('markerWidth'), 3), around.y(given('markerHeight'), 3)];
  if (!(width > 0 && height > 0)) return null;
  const viewBox = viewBoxOf(given('viewBox'));
  const size = viewBox ? { width: viewBox[2], height: viewBox[3] } : { width, height };
  const inside = new Lengths(size, style);
  const fit: Matrix = viewBox
    ? viewBoxTransform(viewBox, 0, 0, width, height, given('preserveAspectRatio') ?? undefined)
    : [1, 0, 0, 1, 0, 0];
  const reference = translateMatrix(-inside.x(given('refX')), -inside.y(given('refY')));
  const ctm = [
    translateMatrix(vertex.x, vertex.y),
    turnOf(given('orient') ?? '', place, vertex),
    scaleMatrix(scale),
    // The reference point is in the marker's content space, while its size is that of the marker's viewport.
    [fit[0], fit[1], fit[2], fit[3], 0, 0] as Matrix,
    reference,
  ].reduce(multiplyMatrix, context.ctm);
  const useStack = new Set(context.useStack).add(marker);
  const inner = { ...context, ...size, ctm, style, useStack };
  const ids = yield* source.walk.convertChildren(source, marker, inner);
  if (!ids.length) return null;
  const [x, y, w, h] = viewBox ?? [0, 0, width, height];
  const shown = isCutOff(style) ? source.art.clipToBox(ids, { x, y, w, h }, ctm) : ids;
  return shown.length > 1 ? source.art.group(shown) : shown[0];
}

function turnOf(orient: string, place: Place, { incoming, outgoing }: Vertex): Matrix {
  if (!orient.startsWith('auto')) return parseTransformList(`rotate(${orient})`);
  const from = incoming ?? outgoing ?? 0;
  const turn = 180 - ((from - (outgoing ?? from) + 540) % 360);
  const isTurned = orient === 'auto-start-reverse' && place === 'start';
  return rotateMatrix(from + turn / 2 + (isTurned ? 180 : 0));
}

function verticesOf({ anchors, closed }: Subpath): Vertex[] {
  const count = anchors.length;
  const places = closed ? [...anchors.keys(), 0] : [...anchors.keys()];
  return places.map((at, i) => {
    const anchor = anchors[at];
    const before = i > 0 || closed ? anchors[(at + count - 1) % count] : null;
    const after = i < count - 1 || closed ? anchors[(at + 1) % count] : null;
    return {
      x: anchor.x,
      y: anchor.y,
      incoming: before && incomingAngle(before, anchor),
      outgoing: after && outgoingAngle(anchor, after),
    };
  });
}

function incomingAngle(before: Anchor, { x, y, ix, iy }: Anchor): number | null {
  return firstAngle([x - ix, y - iy], [x - before.ox, y - before.oy], [x - before.x, y - before.y]);
}

function outgoingAngle({ x, y, ox, oy }: Anchor, after: Anchor): number | null {
  return firstAngle([ox - x, oy - y], [after.ix - x, after.iy - y], [after.x - x, after.y - y]);
}

/** Returns the angle in degrees of the first direction that has a length. */
function firstAngle(...directions: [dx: number, dy: number][]): number | null {
  const found = directions.find(([dx, dy]) => Math.hypot(dx, dy) > 1e-9);
  return found ? (Math.atan2(found[1], found[0]) * 180) / Math.PI : null;
}
