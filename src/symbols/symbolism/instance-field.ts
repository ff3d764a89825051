import { getOrMake } from '../../base/get-or-make';
import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectCenter } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import { isInstance, type SymbolInstance } from '../../core/document/symbol-records';
import type { Point } from '../../core/geometry/types';

/** An instance under the brush. */
export interface BrushedInstance {
  node: SymbolInstance;
  /** The center of the instance. */
  c: Point;
  /** The strength of the brush: 1 at its center, 0 at its edge. */
  w: number;
}

/** Returns the center of an instance's artwork, or its origin if it is empty. */
function instanceCenter(doc: DocumentView, node: SymbolInstance): Point {
  const bounds = sharedBounds(doc, node, 'geometric');
  if (!bounds) return { x: node.transform[4], y: node.transform[5] };
  return rectCenter(bounds);
}

/** Returns the strength of the brush at a distance from its center. */
function brushFalloff(distance: number, radius: number): number {
  return radius > 0 && distance < radius ? (1 - (distance / radius) ** 2) ** 2 : 0;
}

interface Placed extends Point {
  id: string;
  /** The position in insertion order. */
  order: number;
  cell: Map<string, Placed>;
}

/**
 * A spatial index of instances. With thousands of them, a brush checks only those nearby and measures only
 * changed ones again.
 */
export class InstanceField {
  private readonly doc: DocumentView;
  /** The cell size in points. */
  private readonly size: number;
  private readonly placed = new Map<string, Placed>();
  private readonly cells = new Map<string, Map<string, Placed>>();
  private count = 0;

  constructor(doc: DocumentView, instances: readonly SymbolInstance[], size: number) {
    this.doc = doc;
    this.size = size;
    this.update(instances.map(({ id }) => id));
  }

  /** Updates the positions of instances. Adds new ones and removes those that no longer exist. */
  update(ids: Iterable<string>): void {
    for (const id of ids) {
      const known = this.placed.get(id);
      known?.cell.delete(id);
      const node = this.doc.get(id);
      if (!isInstance(node)) {
        this.placed.delete(id);
        continue;
      }
      const { x, y } = instanceCenter(this.doc, node);
      const key = this.keyAt(Math.floor(x / this.size), Math.floor(y / this.size));
      const cell = getOrMake(this.cells, key, () => new Map());
      const placed = { x, y, id, order: known?.order ?? this.count++, cell };
      cell.set(id, placed);
      this.placed.set(id, placed);
    }
  }

  /** Returns the instances whose centers are under a round brush, in insertion order. */
  underBrush({ x, y }: Point, radius: number): BrushedInstance[] {
    return this.near(x, y, radius)
      .sort((a, b) => a.order - b.order)
      .flatMap(({ id, x: cx, y: cy }) => {
        const node = this.doc.get(id);
        const w = brushFalloff(Math.hypot(cx - x, cy - y), radius);
        return isInstance(node) ? { node, c: { x: cx, y: cy }, w } : [];
      });
  }

  /** Returns whether no center is within a distance of a point. */
  isFree({ x, y }: Point, distance: number): boolean {
    return !this.near(x, y, distance).length;
  }

  private near(x: number, y: number, radius: number): Placed[] {
    const isNear = (each: Placed) => Math.hypot(each.x - x, each.y - y) < radius;
    const [left, right] = [Math.floor((x - radius) / this.size), Math.floor((x + radius) / this.size)];
    const [top, bottom] = [Math.floor((y - radius) / this.size), Math.floor((y + radius) / this.size)];
    if ((right - left + 1) * (bottom - top + 1) > this.placed.size)
      return [...this.placed.values()].filter(isNear);
    const found: Placed[] = [];
    for (let column = left; column <= right; column++)
      for (let row = top; row <= bottom; row++)
        for (const each of this.cells.get(this.keyAt(column, row))?.values() ?? [])
          if (isNear(each)) found.push(each);
    return found;
  }

  private keyAt(column: number, row: number): string {
    return `${column} ${row}`;
  }
}
