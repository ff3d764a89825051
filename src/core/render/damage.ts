import { getOrMake } from '../../base/get-or-make';
import type { Node } from '../document/node';
import type { Rect } from '../geometry/types';
import { carries } from './blended-artwork';

/** A box in a child table: left, top, right and bottom. */
export type Sides = readonly [x0: number, y0: number, x1: number, y1: number];

/** Maximum number of rectangles. More are joined, since each needs a drawing pass of its own. */
const MOST_RECTS = 4;

/** Collects the areas in which a document has changed since the last `clear`. */
export class Damage {
  /** Something has changed that can affect any place. */
  isEverywhere = false;
  /** The box of each node before and after the changes. */
  private readonly places = new Map<string, { before?: Sides; now?: Sides }>();

  /** Must be called for each changed node with its previous box. The first call counts. */
  leaves(node: Node, box: Sides): void {
    this.placeOf(node, box).before ??= box;
  }

  /** Must be called for each changed node with its new box. The last call counts. */
  arrives(node: Node, box: Sides): void {
    this.placeOf(node, box).now = box;
  }

  /** Returns a few rectangles that cover all changes. */
  rects(): Rect[] {
    const rects: Rect[] = [];
    for (const { before, now } of this.places.values())
      for (const box of [before, now]) if (box && box[0] <= box[2]) addRect(rects, rectOf(box));
    return rects;
  }

  /** Starts collecting anew. */
  clear(): void {
    this.places.clear();
  }

  private placeOf(node: Node, box: Sides) {
    this.look(node, box);
    return getOrMake(this.places, node.id, () => ({}));
  }

  /**
   * Must be called for each changed node, since some affect places outside their box: text flows around
   * objects and between frames, and patterns and symbols appear elsewhere while they are edited.
   */
  look(node: Node, box?: Sides): void {
    this.isEverywhere ||= box?.[0] === -Infinity || FAR_REACHING.some(field => carries(node, field));
  }
}

const FAR_REACHING = ['textWrap', 'threadNext', 'threadPrev', 'pattern', 'maskEdit', 'symbolDef'];

const rectOf = ([x0, y0, x1, y1]: Sides): Rect => ({ x: x0, y: y0, w: x1 - x0, h: y1 - y0 });

const joined = (a: Rect, b: Rect): Rect => {
  const [x, y] = [Math.min(a.x, b.x), Math.min(a.y, b.y)];
  return { x, y, w: Math.max(a.x + a.w, b.x + b.w) - x, h: Math.max(a.y + a.h, b.y + b.h) - y };
};

const area = ({ w, h }: Rect) => w * h;

/** Adds a rectangle, joined with others where drawing them together costs least. */
function addRect(rects: Rect[], rect: Rect): void {
  let added = rect;
  for (;;) {
    let best = -1;
    let least = Infinity;
    rects.forEach((each, i) => {
      const more = area(joined(each, added)) - area(each) - area(added);
      if (more < least) [best, least] = [i, more];
    });
    if (best < 0 || (least > 0 && rects.length < MOST_RECTS)) break;
    added = joined(rects.splice(best, 1)[0], added);
  }
  rects.push(added);
}
