import { childRecords, type DocumentView } from '../core/document/document-view';
import type { Node, PathNode } from '../core/document/node';
import type { Anchor } from '../core/geometry/types';

/** The outline of an object in whole numbers, which are the same wherever it stands. */
export type ShapeSignature = readonly number[];

/** The paths that make up an object's outline; none for what is no path. */
export function compoundMembers(doc: DocumentView, node: Node): PathNode[] {
  if (node.type === 'path') return [node];
  if (node.type !== 'compound') return [];
  return childRecords(doc, node).filter(child => child.type === 'path');
}

/** The shape of an object; null for what has none. */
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

/** Halves are all rounded up, whatever error the place of the object has left in them. */
function hundredths(value: number): number {
  return Math.round(value * 100 + 1e-4);
}

export function isSameShape(a: ShapeSignature | null, b: ShapeSignature | null): boolean {
  if (!a || !b) return a === b;
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}

/** Finds out for tens of thousands of shapes whether they are among others. */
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
