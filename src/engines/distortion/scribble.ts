import { clamp } from '../../base/numbers';
import type { StyleFields } from '../../core/document/node';
import type { ClaimAnchors, PaintedSubpath } from '../../core/document/styled-outlines';
import { flattenSubpath, makeAnchor } from '../../core/geometry/curves';
import { cosDegrees, sinDegrees } from '../../core/geometry/matrix';
import type { Anchor, Point, Rect, Subpath } from '../../core/geometry/types';
import { hashNoise } from './noise';
import type { ScribbleValues } from './scribble-presets';

export interface ScribbleOptions extends ScribbleValues {
  seed: number;
}

/** Maximum number of lines per shape. */
const SCRIBBLE_MAX_LINES = 3000;

/** The style of shapes whose fill is replaced with strokes. */
const NO_FILL_STYLE: Readonly<Partial<StyleFields>> = Object.freeze({ fill: null });

/** Returns a stroke style that uses the fill color of the object. */
function scribbleStrokeStyle(lineWidth: number): NonNullable<PaintedSubpath['paint']> {
  return {
    fill: null,
    stroke: 'fill',
    strokeWidth: lineWidth,
    strokeCap: 'round',
    strokeJoin: 'round',
    strokeAlign: 'center',
    dash: [],
    arrowStart: null,
    arrowEnd: null,
  };
}

/**
 * Fills shapes with zigzag strokes. The strokes come first, so that the outline of the shape is drawn above
 * them. The shape loses its fill.
 */
export function scribbleSubpaths(
  subpaths: PaintedSubpath[],
  options: ScribbleOptions,
  bounds: Rect,
  evenOdd: boolean,
  claim?: ClaimAnchors,
): PaintedSubpath[] {
  const shapes = subpaths.filter(subpath => !subpath.paint);
  if (!shapes.length || !(bounds.w > 0) || !(bounds.h > 0)) return subpaths;
  const frame = new HatchFrame(bounds, options.angle);
  const edges = scribbleEdges(shapes, frame, clamp(options.spacing / 8, 0.05, 1));
  if (!edges.length) return subpaths;
  const paint = scribbleStrokeStyle(options.lineWidth);
  const strokes = chainRows(edges, options, evenOdd, claim).flatMap(rows => {
    const points = strokePoints(rows, options);
    return points.length ? { anchors: strokeAnchors(points, options, frame), closed: false, paint } : [];
  });
  return [
    ...strokes,
    ...shapes.map(shape => ({ ...shape, paint: NO_FILL_STYLE })),
    ...subpaths.filter(subpath => subpath.paint),
  ];
}

/** A rotated coordinate system in which the hatch lines are horizontal. */
class HatchFrame {
  private readonly cos: number;
  private readonly sin: number;
  private readonly cx: number;
  private readonly cy: number;

  constructor({ x, y, w, h }: Rect, angle: number) {
    this.cos = cosDegrees(-angle);
    this.sin = sinDegrees(-angle);
    this.cx = x + w / 2;
    this.cy = y + h / 2;
  }

  enter({ x, y }: Point): Point {
    const [dx, dy] = [x - this.cx, y - this.cy];
    return { x: dx * this.cos + dy * this.sin, y: dy * this.cos - dx * this.sin };
  }

  leave(x: number, y: number): Point {
    return { x: this.cx + x * this.cos - y * this.sin, y: this.cy + x * this.sin + y * this.cos };
  }
}

/** An edge of a shape, from its upper to its lower end. */
interface Edge {
  top: number;
  bottom: number;
  /** The x position of the upper end, and the change of x per point of y. */
  x: number;
  slope: number;
  /** 1 if the outline goes down along this edge, -1 if it goes up. */
  way: number;
  /** The x position at the current line. */
  at: number;
}

/**
 * Returns the edges of shapes in hatch coordinates, sorted from top to bottom. Open shapes are treated as
 * closed.
 */
function scribbleEdges(shapes: readonly Subpath[], frame: HatchFrame, tolerance: number): Edge[] {
  const edges: Edge[] = [];
  for (const { anchors, closed } of shapes) {
    if (anchors.length < 2) continue;
    const corners = flattenSubpath(anchors, closed, tolerance).map(corner => frame.enter(corner));
    let from = corners[corners.length - 1];
    for (const to of corners) {
      const [upper, lower] = from.y < to.y ? [from, to] : [to, from];
      const slope = (lower.x - upper.x) / (lower.y - upper.y);
      const way = upper === from ? 1 : -1;
      if (upper.y !== lower.y) edges.push({ top: upper.y, bottom: lower.y, x: upper.x, slope, way, at: 0 });
      from = to;
    }
  }
  return edges.sort((a, b) => a.top - b.top);
}

/** A part of a hatch line that is inside the shape. */
interface HatchRow {
  line: number;
  y: number;
  left: number;
  right: number;
}

/** The rows of a single stroke, from top to bottom. */
type HatchChain = HatchRow[];

/**
 * Intersects shapes with horizontal lines, and joins the parts that are below each other on adjacent lines.
 */
function chainRows(
  edges: readonly Edge[],
  { spacing: wanted, spacingVar, seed }: ScribbleOptions,
  evenOdd: boolean,
  claim?: ClaimAnchors,
): HatchChain[] {
  const chains: HatchChain[] = [];
  const bottom = edges.reduce((lowest, edge) => Math.max(lowest, edge.bottom), edges[0].bottom);
  const height = bottom - edges[0].top;
  // Increases the spacing if the maximum number of lines wouldn't cover the whole shape.
  const spacing = Math.max(wanted, height / SCRIBBLE_MAX_LINES);
  let y = edges[0].top + Math.min(spacing, height) / 2;
  let crossed: Edge[] = [];
  let next = 0;
  let open: HatchChain[] = [];
  for (let line = 0; line < SCRIBBLE_MAX_LINES && y < bottom; line++) {
    while (next < edges.length && edges[next].top <= y) crossed.push(edges[next++]);
    crossed = crossed.filter(edge => edge.bottom > y);
    const rows = scanlineSpans(crossed, y, evenOdd, line);
    claim?.(rows.length);
    const free = [...open];
    const started: HatchChain[] = [];
    for (const row of rows) {
      const above = free.findIndex(chain => meet(chain[chain.length - 1], row));
      if (above < 0) started.push([row]);
      else free.splice(above, 1)[0].push(row);
    }
    open = [...open.filter(chain => chain[chain.length - 1].line === line), ...started];
    chains.push(...started);
    y += Math.max(0.2 * spacing, spacing + hashNoise(seed, line, 11) * spacingVar);
  }
  return chains;
}

function meet(a: HatchRow, b: HatchRow): boolean {
  return a.left < b.right && a.right > b.left;
}

/** Returns the parts of a line that are inside the shape. `crossed` are the edges that the line crosses. */
function scanlineSpans(crossed: Edge[], y: number, evenOdd: boolean, line: number): HatchRow[] {
  for (const edge of crossed) edge.at = edge.x + (y - edge.top) * edge.slope;
  crossed.sort((a, b) => a.at - b.at);
  const isInside = (turns: number) => (evenOdd ? turns % 2 !== 0 : turns !== 0);
  const rows: HatchRow[] = [];
  let turns = 0;
  let left = 0;
  for (const { at, way } of crossed) {
    const wasInside = isInside(turns);
    turns += way;
    if (wasInside === isInside(turns)) continue;
    if (!wasInside) left = at;
    else if (at > left) rows.push({ line, y, left, right: at });
  }
  return rows;
}

/** A turning point of a stroke, in hatch coordinates. */
interface Turn extends Point {
  line: number;
}

/**
 * Returns the turning points of a stroke: one for each row, alternating between left and right. A single row
 * becomes a straight stroke.
 */
function strokePoints(chain: HatchChain, { seed, overlap, overlapVar }: ScribbleOptions): Turn[] {
  const left = ({ line, y, left }: HatchRow): Turn => {
    return { line, y, x: left - overlap - hashNoise(seed, line, 21) * overlapVar };
  };
  const right = ({ line, y, right }: HatchRow): Turn => {
    return { line, y, x: right + overlap + hashNoise(seed, line, 22) * overlapVar };
  };
  if (chain.length > 1) return chain.map((row, r) => (r % 2 ? right(row) : left(row)));
  const ends = [left(chain[0]), right(chain[0])];
  return ends[1].x > ends[0].x ? ends : [];
}

/**
 * Returns the anchors of a stroke in document coordinates. The handles are parallel to the hatch's y axis.
 */
function strokeAnchors(turns: readonly Turn[], options: ScribbleOptions, frame: HatchFrame): Anchor[] {
  return turns.map(({ x, y, line }, i) => {
    const place = frame.leave(x, y);
    const [before, after] = [turns[i - 1], turns[i + 1]];
    const noise = hashNoise(options.seed, line, 31) * options.curvinessVar;
    const curviness = clamp(options.curviness + noise, 0, 1);
    if (!before || !after || !curviness) return makeAnchor(place.x, place.y);
    const reach = (curviness * (Math.abs(x - before.x) + Math.abs(after.x - x))) / 2;
    const ahead = frame.leave(x, y + (after.y < before.y ? -reach : reach));
    return makeAnchor(place.x, place.y, 2 * place.x - ahead.x, 2 * place.y - ahead.y, ahead.x, ahead.y);
  });
}
