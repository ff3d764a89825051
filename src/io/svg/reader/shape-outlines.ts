import { makeAnchor } from '../../../core/geometry/curves';
import { ellipseAnchors, lineAnchors, roundedRectAnchors } from '../../../core/geometry/shapes';
import type { Anchor, Matrix, Subpath } from '../../../core/geometry/types';
import { parseNumberList } from '../../../engines/svg/lengths';
import { parsePathData } from '../../../engines/svg/path-data';
import type { Lengths } from './svg-source';

/** The live shape for an element, in its user space, if the program has one. */
export type BasicShape =
  | { kind: 'rect'; x: number; y: number; w: number; h: number; r: number }
  | { kind: 'ellipse'; x: number; y: number; w: number; h: number }
  | { kind: 'line'; x1: number; y1: number; x2: number; y2: number };

export interface ShapeOutline {
  subpaths: Subpath[];
  shape?: BasicShape;
}

export const SHAPE_NAMES = ['path', 'rect', 'circle', 'ellipse', 'line', 'polyline', 'polygon'] as const;

/** Returns the outline of a basic shape or path in its user space; null if it is invisible. */
export function shapeOutline(element: Element, lengths: Lengths): ShapeOutline | null {
  const given = (name: string) => element.getAttribute(name);
  switch (element.localName) {
    case 'path': {
      const subpaths = parsePathData(given('d') ?? '');
      return subpaths.length ? { subpaths } : null;
    }
    case 'rect':
      return rectangle(element, lengths);
    case 'circle': {
      const r = lengths.diagonal(given('r'));
      return ellipse(lengths.x(given('cx')), lengths.y(given('cy')), r, r);
    }
    case 'ellipse': {
      const [rx, ry] = radii(element, lengths);
      return ellipse(lengths.x(given('cx')), lengths.y(given('cy')), rx, ry);
    }
    case 'line': {
      const [x1, x2] = [lengths.x(given('x1')), lengths.x(given('x2'))];
      const [y1, y2] = [lengths.y(given('y1')), lengths.y(given('y2'))];
      return {
        subpaths: [{ anchors: lineAnchors(x1, y1, x2, y2), closed: false }],
        shape: { kind: 'line', x1, y1, x2, y2 },
      };
    }
    default:
      return polygon(parseNumberList(given('points')), element.localName === 'polygon');
  }
}

/**
 * Transforms outlines in place, which is faster than copying every point. Only for outlines that nothing else
 * uses. Throws if the result isn't finite.
 */
export function placeOutlines(subpaths: Subpath[], matrix: Matrix): Subpath[] {
  const [a, b, c, d, e, f] = matrix;
  let sum = 0;
  for (const { anchors } of subpaths)
    for (const anchor of anchors) {
      const { x, y, ix, iy, ox, oy } = anchor;
      anchor.x = a * x + c * y + e;
      anchor.y = b * x + d * y + f;
      anchor.ix = a * ix + c * iy + e;
      anchor.iy = b * ix + d * iy + f;
      anchor.ox = a * ox + c * oy + e;
      anchor.oy = b * ox + d * oy + f;
      sum += anchor.x + anchor.y + anchor.ix + anchor.iy + anchor.ox + anchor.oy;
    }
  if (!Number.isFinite(sum)) throw new RangeError('An outline reaches beyond all numbers');
  return subpaths;
}

function rectangle(element: Element, lengths: Lengths): ShapeOutline | null {
  const given = (name: string) => element.getAttribute(name);
  const [x, y] = [lengths.x(given('x')), lengths.y(given('y'))];
  const [w, h] = [lengths.x(given('width')), lengths.y(given('height'))];
  if (!(w > 0 && h > 0)) return null;
  let [rx, ry] = radii(element, lengths);
  rx = Math.min(Math.max(0, rx), w / 2);
  ry = Math.min(Math.max(0, ry), h / 2);
  if (rx && ry && Math.abs(rx - ry) > 1e-9) {
    const arc = `a${rx} ${ry} 0 0 1 `;
    const corners = [`${rx} ${ry}`, `${-rx} ${ry}`, `${-rx} ${-ry}`, `${rx} ${-ry}`].map(to => arc + to);
    const [right, down] = [w - 2 * rx, h - 2 * ry];
    return {
      subpaths: parsePathData(
        `M${x + rx} ${y}h${right}${corners[0]}v${down}${corners[1]}h${-right}${corners[2]}v${-down}${corners[3]}z`,
      ),
    };
  }
  const r = rx && ry ? rx : 0;
  const anchors = roundedRectAnchors(x, y, w, h, r);
  return closed(r ? turned(anchors, 1) : anchors, { kind: 'rect', x, y, w, h, r });
}

/** Returns the radii of a shape. A missing or negative one equals the other. */
function radii(element: Element, lengths: Lengths): [number, number] {
  const read = (name: string): string | null => {
    const text = element.getAttribute(name);
    return text === null || /^\s*(auto|-)/.test(text) ? null : text;
  };
  const [rx, ry] = [read('rx'), read('ry')];
  const [x, y] = [lengths.x(rx), lengths.y(ry)];
  return [rx === null ? y : x, ry === null ? x : y];
}

function ellipse(cx: number, cy: number, rx: number, ry: number): ShapeOutline | null {
  if (!(rx > 0 && ry > 0)) return null;
  const [x, y, w, h] = [cx - rx, cy - ry, 2 * rx, 2 * ry];
  return closed(turned(ellipseAnchors(x, y, w, h), 2), { kind: 'ellipse', x, y, w, h });
}

function polygon(numbers: readonly number[], isClosed: boolean): ShapeOutline | null {
  const anchors: Anchor[] = [];
  for (let i = 0; i + 1 < numbers.length; i += 2) anchors.push(makeAnchor(numbers[i], numbers[i + 1]));
  const [first, last] = [anchors[0], anchors.at(-1)];
  // Many programs repeat the first corner at the end, which would add an invisible second one.
  if (isClosed && anchors.length > 2 && last?.x === first.x && last.y === first.y) anchors.pop();
  return anchors.length < 2 ? null : { subpaths: [{ anchors, closed: isClosed }] };
}

function closed(anchors: Anchor[], shape: BasicShape): ShapeOutline {
  return { subpaths: [{ anchors, closed: true }], shape };
}

/**
 * Returns a closed outline that starts at a later anchor. Dashes and markers depend on the point where SVG
 * starts.
 */
function turned(anchors: readonly Anchor[], by: number): Anchor[] {
  return [...anchors.slice(by), ...anchors.slice(0, by)];
}
