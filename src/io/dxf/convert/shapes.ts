/*
 * Builds the outline of a simple drawing object from its numbered values, using a table keyed by
 * object type. Straight shapes gather their points and pass them to one polyline helper, while
 * circles, arcs and ellipses share the same conversion to cubic segments. Each entry also tells
 * whether the outline is filled and whether it lies in the object's own plane. Coordinates stay in
 * drawing units, so placing the result is left to the caller.
 */
import { DxfPathBuilder, ellipticalArcCubics, raisedEnd } from '../curves/path-builder';
import { splinePath } from '../curves/splines';
import { type DxfRecord, dxfNumber, dxfNumbers, dxfPoints } from '../read/records';

/** The outline of an object, in drawing units. */
interface Shape {
  /**
   * Null if there are too few distinct points to draw a line.
   */
  path: DxfPathBuilder | null;
  filled?: boolean;
  /** The object has its own plane; else its points are in the drawing's coordinates. */
  planar?: boolean;
}

const FULL_TURN = 2 * Math.PI;
const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** Functions for objects that consist of one outline, by type. */
export const DXF_SHAPES: Readonly<Record<string, (entity: DxfRecord) => Shape>> = {
  LINE: entity => ({ path: polyline(corners(entity, [10, 11])) }),
  CIRCLE: entity => ({ path: circularArc(entity, 0, FULL_TURN).close(), planar: true }),
  ARC(entity) {
    const start = radians(dxfNumber(entity, 50));
    return {
      path: circularArc(entity, start, raisedEnd(start, radians(dxfNumber(entity, 51)))),
      planar: true,
    };
  },
  ELLIPSE: entity => ({ path: ellipse(entity) }),
  SPLINE: entity => ({ path: spline(entity) }),
  SOLID: fourCorners,
  TRACE: fourCorners,
  '3DFACE': entity => ({
    path: polyline(withoutRepeats(corners(entity, [10, 11, 12, 13])))?.close() ?? null,
  }),
  LEADER: entity => ({ path: polyline(dxfPoints(entity, 10, 20)) }),
};

type Corner = [x: number, y: number];

/**
 * The code of a y coordinate is that of its x plus 10, so 11 pairs with 21.
 */
const corners = (entity: DxfRecord, codes: number[]): Corner[] =>
  codes.map(code => [dxfNumber(entity, code), dxfNumber(entity, code + 10)]);

/**
 * Drops only points equal to the one just before. A triangle stored with its third corner repeated
 * as the fourth thus keeps three corners.
 */
const withoutRepeats = (points: Corner[]): Corner[] =>
  points.filter(([x, y], i) => !i || x !== points[i - 1][0] || y !== points[i - 1][1]);

/**
 * Needs at least two points; the check comes first because an empty list has no starting point to
 * spread.
 */
function polyline([first, ...others]: readonly Corner[]): DxfPathBuilder | null {
  if (!others.length) return null;
  const path = new DxfPathBuilder(...first);
  for (const point of others) path.line(...point);
  return path;
}

/** Reads an object with four corners, which are stored in zigzag order. */
function fourCorners(entity: DxfRecord): Shape {
  // Reading 13 before 12 goes around the shape: (0,0), (1,0), (0,1), (1,1) becomes a square
  // instead of two crossing triangles.
  const path = polyline(withoutRepeats(corners(entity, [10, 11, 13, 12])));
  return { path: path?.close() ?? null, filled: true, planar: true };
}

function circularArc(entity: DxfRecord, from: number, to: number): DxfPathBuilder {
  const [x, y, radius] = [10, 20, 40].map(code => dxfNumber(entity, code));
  const { start, segments } = ellipticalArcCubics(x, y, radius, radius, 0, from, to);
  return new DxfPathBuilder(...start).add(segments);
}

/**
 * The second point is the major axis as a vector from the center, not a position. An axis of (3,4)
 * with ratio 0.5 gives radii 5 and 2.5, the latter negative if seen from behind.
 */
function ellipse(entity: DxfRecord): DxfPathBuilder {
  const [x, y, axisX, axisY] = [10, 20, 11, 21].map(code => dxfNumber(entity, code));
  const radius = Math.hypot(axisX, axisY);
  // Seen from behind, the arc runs in the opposite direction.
  const side = dxfNumber(entity, 230, 1) < 0 ? -1 : 1;
  // Unlike the angles of an arc, these are used as radians without conversion; the end defaults to
  // a full turn.
  const from = dxfNumber(entity, 41);
  const to = raisedEnd(from, dxfNumber(entity, 42, FULL_TURN));
  const rotation = Math.atan2(axisY, axisX);
  const minor = radius * dxfNumber(entity, 40, 1) * side;
  const { start, segments } = ellipticalArcCubics(x, y, radius, minor, rotation, from, to);
  return new DxfPathBuilder(...start).add(segments);
}

/**
 * Passes on both control and fit points, leaving the choice between them to the curve builder. The
 * degree defaults to cubic, and the lowest flag bit marks a closed curve.
 */
function spline(entity: DxfRecord): DxfPathBuilder | null {
  return splinePath({
    degree: dxfNumber(entity, 71, 3),
    closed: (dxfNumber(entity, 70) & 1) !== 0,
    knots: dxfNumbers(entity, 40),
    weights: dxfNumbers(entity, 41),
    controlPoints: dxfPoints(entity, 10, 20),
    fitPoints: dxfPoints(entity, 11, 21),
  });
}

/** Returns whether an object is an invisible attribute, such as a price. */
export function isStoredOnly(entity: DxfRecord): boolean {
  return entity.type === 'ATTRIB' && (dxfNumber(entity, 70) & 1) !== 0;
}
