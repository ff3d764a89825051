import { childRecords, type DocumentView } from '../core/document/document-view';
import type { Node, PathNode } from '../core/document/node';
import type { Anchor } from '../core/geometry/types';

/** The outline of an object as whole numbers, independent of its position. */
export type ShapeSignature = readonly number[];

/** Returns the paths of an object, or none if it isn't a path. */
export function compoundMembers(doc: DocumentView, node: Node): PathNode[] {
  if (node.type === 'path') return [node];
  if (node.type !== 'compound') return [];
  return childRecords(doc, node).filter(child => child.type === 'path');
}

/** Returns the shape of an object, or null if it isn't a path. */
export function shapeSignature(doc: DocumentView, node: Node): ShapeSignature | null {
  const paths = compoundMembers(doc, node);
  const start = paths[0]?.anchors[0];
  if (!start) return null;
  const numbers: number[] = [];
  for (const { anchors, closed } of paths) {
    numbers.push(closed ? -anchors.length : anchors.length);
    for (const anchor of anchors) addAnchor(numbers, anchor, start);
  }
  return numbers;
}

const CORNERS = ['round', 'inverted', 'chamfer'];

function addAnchor(numbers: number[], { x, y, ix, iy, ox, oy, corner }: Anchor, start: Anchor): void {
  numbers.push(hundredths(x - start.x), hundredths(y - start.y));
  numbers.push(hundredths(ix - start.x), hundredths(iy - start.y));
  numbers.push(hundredths(ox - start.x), hundredths(oy - start.y));
  if (!corner?.r) return;
  const type = CORNERS.indexOf(corner.type ?? 'round');
  numbers.push(hundredths(corner.r), corner.rounding === 'relative' ? -1 - type : type);
}

/** Adds a small offset, so that rounding errors don't change how halves are rounded. */
function hundredths(value: number): number {
  return Math.round(value * 100 + 1e-4);
}

export function isSameShape(a: ShapeSignature | null, b: ShapeSignature | null): boolean {
  if (!a || !b) return a === b;
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}

/** A set of shapes, fast enough for tens of thousands of lookups. */
export class ShapeSet {
  private readonly shapes = new Map<number, ShapeSignature[]>();

  get size(): number {
    return this.shapes.size;
  }

  add(shape: ShapeSignature): void {
    if (this.has(shape)) return;
    const hash = hashOf(shape);
    this.shapes.set(hash, [...(this.shapes.get(hash) ?? []), shape]);
  }

  has(shape: ShapeSignature): boolean {
    return !!this.shapes.get(hashOf(shape))?.some(each => isSameShape(each, shape));
  }
}

function hashOf(shape: ShapeSignature): number {
  let hash = shape.length;
  for (const each of shape) hash = Math.imul(hash ^ each, 0x01000193);
  return hash;
}
