import { type BulgeVertex, bulgePolyline, DxfPathBuilder, type DxfPoint } from '../curves/path-builder';
import { type DxfRecord, dxfNumber } from '../read/records';

/** A vertex of a polyline, with the line widths at the start and end of the segment after it. */
export interface WideVertex extends BulgeVertex {
  from: number;
  to: number;
}

/** A part of a polyline: a line of constant width, or the outline of a tapered segment. */
export interface PolylinePart {
  path: DxfPathBuilder;
  /** In drawing units; 0 means the default line width. */
  width: number;
  tapers: boolean;
}

/** Reads the vertices of an LWPOLYLINE, whose values are all in one record. */
export function lwpolylineVertices(record: DxfRecord): WideVertex[] {
  const { pairs } = record;
  const width = dxfNumber(record, 43);
  const vertices: WideVertex[] = [];
  for (let at = record.from; at < record.to; at++) {
    const code = pairs.codes[at];
    const last = vertices.at(-1);
    if (code === 10) vertices.push({ x: pairs.number(at), y: 0, bulge: 0, from: width, to: width });
    else if (!last) continue;
    else if (code === 20) last.y = pairs.number(at);
    else if (code === 40) last.from = pairs.number(at);
    else if (code === 41) last.to = pairs.number(at);
    else if (code === 42) last.bulge = pairs.number(at);
  }
  return vertices;
}

/** Reads the vertices of a POLYLINE, which are separate records. */
export function polylineVertices(record: DxfRecord): WideVertex[] {
  const [from, to] = [dxfNumber(record, 40), dxfNumber(record, 41)];
  return (record.vertices ?? []).map(({ x, y, bulge, startWidth = from, endWidth = to }) => {
    return { x, y, bulge, from: startWidth, to: endWidth };
  });
}

/** Splits a polyline into parts of constant width. */
export function polylineParts(vertices: readonly WideVertex[], closed: boolean): PolylinePart[] {
  if (!vertices.length) return [];
  const width = vertices[0].from;
  const count = closed ? vertices.length : vertices.length - 1;
  const isEven = ({ from, to }: WideVertex) => from === width && to === width;
  if (vertices.slice(0, count).every(isEven))
    return [{ path: bulgePolyline(vertices, closed)!, width, tapers: false }];
  const parts: PolylinePart[] = [];
  for (let i = 0; i < count; ) {
    const { from, to } = vertices[i];
    let end = i + 1;
    if (from === to) while (end < count && vertices[end].from === from && vertices[end].to === from) end++;
    const corners = [...vertices.slice(i, end), vertices[end % vertices.length]];
    const path = from === to ? bulgePolyline(corners, false)! : taperedOutline(corners[0], corners[1]);
    parts.push({ path, width: from, tapers: from !== to });
    i = end;
  }
  return parts;
}

/** Returns the outline of a segment whose width changes. The segment may be an arc. */
function taperedOutline({ x, y, bulge, from, to }: WideVertex, next: WideVertex): DxfPathBuilder {
  const sweep = 4 * Math.atan(bulge);
  const chord = Math.hypot(next.x - x, next.y - y);
  const length = sweep ? (chord * (sweep / 2)) / Math.sin(sweep / 2) : chord;
  const heading = Math.atan2(next.y - y, next.x - x) - sweep / 2;
  const [width, growth] = [from / 2, (to - from) / 2];
  /**
   * Returns a point of the edge and its direction at the share `t` of the segment. `side` is 1 for the left
   * edge.
   */
  const edge = (t: number, side: number): { p: DxfPoint; speed: DxfPoint } => {
    const angle = heading + sweep * t;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const radius = sweep ? length / sweep : 0;
    const dx = sweep ? radius * (sin - Math.sin(heading)) : length * t * cos;
    const dy = sweep ? radius * (Math.cos(heading) - cos) : length * t * sin;
    const away = side * (width + growth * t);
    const [along, across] = [length - sweep * away, side * growth];
    return {
      p: [x + dx - sin * away, y + dy + cos * away],
      speed: [cos * along - sin * across, sin * along + cos * across],
    };
  };
  const steps = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 4)));
  const outline = new DxfPathBuilder(...edge(0, 1).p).close();
  const follow = (side: number, start: number, step: number): void => {
    for (let i = 0; i < steps; i++) {
      const [a, b] = [edge(start + i * step, side), edge(start + (i + 1) * step, side)];
      if (!sweep) outline.line(...b.p);
      else
        outline.curve(
          [a.p[0] + (a.speed[0] * step) / 3, a.p[1] + (a.speed[1] * step) / 3],
          [b.p[0] - (b.speed[0] * step) / 3, b.p[1] - (b.speed[1] * step) / 3],
          b.p,
        );
    }
  };
  follow(1, 0, 1 / steps);
  outline.line(...edge(1, -1).p);
  follow(-1, 1, -1 / steps);
  return outline;
}
