import {
  type BulgeVertex,
  bulgePolyline,
  DxfPathBuilder,
  type DxfPiece,
  type DxfPoint,
  ellipticalArcCubics,
  raisedEnd,
} from '../curves/path-builder';
import { splinePath } from '../curves/splines';
import { type DxfRecord, dxfNumbers, dxfPoints } from '../read/records';

const EXTERNAL_POLYLINE = 2;
const RADIANS = Math.PI / 180;

/** Reads the outlines of a hatch. Also returns the index of the pair at which its pattern starts. */
export function readHatchBoundaries(record: DxfRecord): { paths: DxfPathBuilder[]; next: number } {
  const reader = new PairReader(record);
  const paths: DxfPathBuilder[] = [];
  if (!reader.skipTo(91)) return { paths, next: record.from };
  for (let left = reader.number(); left > 0 && reader.skipTo(92); left--) {
    const path = reader.number() & EXTERNAL_POLYLINE ? readPolyline(reader) : readEdges(reader);
    if (path) paths.push(path);
    // Skips the references to the objects from which the hatch was made.
    reader.skipTo(92, 75);
  }
  return { paths, next: reader.at };
}

/** Reads the pairs of a record in order. The meaning of a pair depends on those before it. */
class PairReader {
  at: number;
  readonly record: DxfRecord;

  constructor(record: DxfRecord) {
    this.record = record;
    this.at = record.from;
  }

  code(): number {
    return this.at < this.record.to ? this.record.pairs.codes[this.at] : Number.NaN;
  }

  /** Returns the value of the next pair; 0 if it isn't a number. */
  number(): number {
    if (this.at >= this.record.to) return 0;
    return this.record.pairs.number(this.at++);
  }

  /** Moves to the next pair with one of the codes. Returns false if there is none. */
  skipTo(...codes: number[]): boolean {
    while (this.at < this.record.to && !codes.includes(this.code())) this.at++;
    return this.at < this.record.to;
  }
}

function readPolyline(reader: PairReader): DxfPathBuilder | null {
  const hasBulges = reader.number() === 1;
  reader.number();
  const vertices: BulgeVertex[] = [];
  // The file may state any count, so reading stops at the last vertex.
  for (let left = reader.number(); left > 0 && reader.code() === 10; left--) {
    const [x, y] = [reader.number(), reader.number()];
    vertices.push({ x, y, bulge: hasBulges && reader.code() === 42 ? reader.number() : 0 });
  }
  return bulgePolyline(vertices, true);
}

function readEdges(reader: PairReader): DxfPathBuilder | null {
  let path: DxfPathBuilder | null = null;
  for (let left = reader.number(); left > 0 && reader.code() === 72; left--) {
    const edge = readEdge(reader);
    if (edge) {
      path ??= new DxfPathBuilder(...edge.start);
      path.add(edge.pieces);
    }
    if (left > 1) reader.skipTo(72, 92, 75);
  }
  return path?.close() ?? null;
}

interface Edge {
  start: DxfPoint;
  pieces: DxfPiece[];
}

function readEdge(reader: PairReader): Edge | null {
  const type = reader.number();
  if (type === 4) return readSpline(reader);
  const [x, y] = [reader.number(), reader.number()];
  if (type === 1) return { start: [x, y], pieces: [{ p: [reader.number(), reader.number()] }] };
  if (type !== 2 && type !== 3) return null;
  const [axisX, axisY] = type === 3 ? [reader.number(), reader.number()] : [1, 0];
  const radius = type === 3 ? Math.hypot(axisX, axisY) : reader.number();
  const ratio = type === 3 ? reader.number() || 1 : 1;
  const angles = [reader.number(), reader.number()].map(degrees => parameterOf(degrees * RADIANS, ratio));
  const isLeft = reader.number() !== 0;
  // Clockwise arcs measure their angles clockwise.
  const [from, to] = [angles[0], raisedEnd(angles[0], angles[1])].map(angle => (isLeft ? angle : -angle));
  const rotation = Math.atan2(axisY, axisX);
  const { start, segments } = ellipticalArcCubics(x, y, radius, radius * ratio, rotation, from, to);
  return { start, pieces: segments };
}

/** Returns the parameter of an ellipse for a point that is seen from its center at the given angle. */
function parameterOf(angle: number, ratio: number): number {
  if (ratio === 1) return angle;
  const within = Math.atan2(Math.sin(angle) / ratio, Math.cos(angle));
  return within + Math.round((angle - within) / (2 * Math.PI)) * 2 * Math.PI;
}

function readSpline(reader: PairReader): Edge | null {
  const from = reader.at;
  reader.skipTo(97, 92, 72, 75);
  const record: DxfRecord = { ...reader.record, from, to: reader.at };
  const path = splinePath({
    degree: dxfNumbers(record, 94)[0] ?? 3,
    closed: false,
    knots: dxfNumbers(record, 40),
    weights: dxfNumbers(record, 42),
    controlPoints: dxfPoints(record, 10, 20),
    fitPoints: [],
  });
  return path && { start: path.items[0].p, pieces: path.items.slice(1) };
}
