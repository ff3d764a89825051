import type { BulgeVertex } from '../curves/path-builder';
import { type DxfRecord, dxfNumber } from '../read/records';

export interface Polyline {
  vertices: readonly BulgeVertex[];
  /** In drawing units, as at the first vertex; 0 means the default line width. */
  width: number;
}

/** Reads a polyline: an LWPOLYLINE, or a POLYLINE, whose vertices are separate records. */
export function polylineOf(record: DxfRecord): Polyline {
  const { pairs, vertices: listed } = record;
  if (listed) return { vertices: listed, width: listed[0]?.width ?? dxfNumber(record, 40) };
  const vertices: BulgeVertex[] = [];
  for (let at = record.from; at < record.to; at++) {
    const code = pairs.codes[at];
    const last = vertices.at(-1);
    if (code === 10) vertices.push({ x: pairs.number(at), y: 0, bulge: 0 });
    else if (!last) continue;
    else if (code === 20) last.y = pairs.number(at);
    else if (code === 42) last.bulge = pairs.number(at);
  }
  return { vertices, width: dxfNumber(record, 43) || dxfNumber(record, 40) };
}
