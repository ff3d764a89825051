/*
 * Builds a complete dimension node from measured points and optional settings, and works out where
 * its line, arc or label goes if the caller gives no position. The node is first made without
 * `at`, because the default position is calculated from the other fields of the record. Points are
 * copied, so the node shares no point objects with the caller.
 */
import { newId } from '../../core/document/ids';
import type { Point } from '../../core/geometry/types';
import {
  type Attachment,
  type DimensionKind,
  type DimensionNode,
  dimensionStyle,
  type MeasuredPoints,
  type StoredStyle,
} from './dimension-record';
import {
  add,
  bisector,
  dimensionDirection,
  distance,
  middle,
  normalOf,
  subtract,
  towards,
  unit,
} from './dimension-vectors';

export interface NewDimension {
  orient?: DimensionNode['orient'];
  angle?: number;
  at?: Point;
  attach?: Omit<Attachment, 'of'> | null;
  dim?: StoredStyle;
}

/** Creates a dimension without adding it to a document. */
export function createDimension(
  kind: DimensionKind,
  { p1, p2, vertex }: MeasuredPoints,
  { orient, angle = 0, at, attach, dim }: NewDimension = {},
): DimensionNode {
  const id = newId('d');
  // Angular dimensions get no `orient` unless the caller passes one.
  const usual = kind === 'radial' ? 'radius' : kind === 'linear' ? 'aligned' : undefined;
  const measure = orient ?? usual;
  const made: DimensionNode = {
    id,
    type: 'dimension',
    name: '',
    kind,
    ...(measure && { orient: measure }),
    angle,
    p1: { ...p1 },
    p2: { ...p2 },
    ...(vertex && { vertex: { ...vertex } }),
    labelShift: 0,
    ...(attach && { attach: { ...attach, of: id } }),
    dim: dimensionStyle(dim),
    opacity: 1,
    blendMode: 'normal',
    effects: [],
    hidden: false,
    locked: false,
  };
  return { ...made, at: at ? { x: at.x, y: at.y } : defaultDimensionLabelPoint(made) };
}

/** The distance between what is measured and its dimension line or label, in points. */
const GAP = 20;

/** Returns the default position of the dimension line, arc or label. */
function defaultDimensionLabelPoint(dimension: DimensionNode): Point {
  const { kind, p1, p2, vertex } = dimension;
  if (kind === 'angular' && vertex) {
    // The arc crosses both arms, at 60% of the shorter one: arms of 50 and 80 give a radius of 30.
    // If a point lies on the vertex, the product is 0 and `GAP` is used instead.
    const radius = 0.6 * Math.min(distance(vertex, p1), distance(vertex, p2)) || GAP;
    return add(vertex, towards(bisector(vertex, p1, p2)), radius);
  }
  if (kind === 'radial') return add(p2, unit(subtract(p2, p1)), GAP);
  return add(middle(p1, p2), normalOf(dimensionDirection(dimension, p1, p2)), -GAP);
}
