import { sharedBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import { isInstance, type SymbolInstance } from '../../core/document/symbol-records';
import type { Point } from '../../core/geometry/types';

/** An instance under the brush. */
export interface BrushedInstance {
  node: SymbolInstance;
  /** Its centre. */
  c: Point;
  /** How much of the brush reaches it: 1 in the middle, 0 at the edge. */
  w: number;
}

/** The middle of what an instance shows, or the place that it says it has when it shows nothing. */
function instanceCenter(doc: DocumentView, node: SymbolInstance): Point {
  const bounds = sharedBounds(doc, node, 'geometric');
  if (!bounds) return { x: node.transform[4], y: node.transform[5] };
  return { x: bounds.x + bounds.w / 2, y: bounds.y + bounds.h / 2 };
}

/** The share of the brush that is felt at a distance from its middle. */
function brushFalloff(distance: number, radius: number): number {
  return radius > 0 && distance < radius ? (1 - (distance / radius) ** 2) ** 2 : 0;
}

interface Placed extends Point {
  id: string;
  /** Its place among all. */
  order: number;
  cell: Map<string, Placed>;
}

/**
 * Where thousands of instances stand: a brush only looks at those near it, and only what it changes is measured again.
 */
export class InstanceField {
  private readonly doc: DocumentView;
  /** The width of a cell in points. */
  private readonly size: number;
  private readonly placed = new Map<string, Placed>();
  private readonly cells = new Map<string, Map<string, Placed>>();
  private count = 0;

  constructor(doc: DocumentView, instances: readonly SymbolInstance[], size: number) {
    this.doc = doc;
    this.size = size;
    this.update(instances.map(({ id }) => id));
  }

  /** Looks where instances stand now; new ones join the others, and what is gone leaves them. */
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
      let cell = this.cells.get(key);
      if (!cell) this.cells.set(key, (cell = new Map()));
      const placed = { x, y, id, order: known?.order ?? this.count++, cell };
      cell.set(id, placed);
      this.placed.set(id, placed);
    }
  }

  /** The instances whose centres a round brush covers, in the order in which they came. */
  under({ x, y }: Point, radius: number): BrushedInstance[] {
    return this.near(x, y, radius)
      .sort((a, b) => a.order - b.order)
      .flatMap(({ id, x: cx, y: cy }) => {
        const node = this.doc.get(id);
        const w = brushFalloff(Math.hypot(cx - x, cy - y), radius);
        return isInstance(node) ? { node, c: { x: cx, y: cy }, w } : [];
      });
  }

  /** Whether no centre is nearer than a distance. */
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
