import type { Node } from '../document/node';
import type { Rect } from '../geometry/types';
import { carries } from './blended-artwork';

/** A box as child tables keep it: left, top, right and bottom. */
export type Sides = readonly [x0: number, y0: number, x1: number, y1: number];

/** More rectangles than these are joined: each takes a pass of its own. */
const MOST_RECTS = 4;

/** Collects where a document looks different from the moment on at which somebody began to watch it. */
export class Damage {
  /** Something has changed that may show anywhere. */
  isEverywhere = false;
  /** Where each node was painted before, and where it is painted now. */
  private readonly places = new Map<string, { before?: Sides; now?: Sides }>();

  /** To be told of each node with the box that it had until now: the first one counts. */
  leaves(node: Node, box: Sides): void {
    this.placeOf(node, box).before ??= box;
  }

  /** To be told of each node with the box that it has now: the last one counts. */
  arrives(node: Node, box: Sides): void {
    this.placeOf(node, box).now = box;
  }

  /** The few rectangles in which something looks different. */
  rects(): Rect[] {
    const rects: Rect[] = [];
    for (const { before, now } of this.places.values())
      for (const box of [before, now]) if (box && box[0] <= box[2]) addRect(rects, rectOf(box));
    return rects;
  }

  /** Counts from now on. */
  clear(): void {
    this.places.clear();
  }

  private placeOf(node: Node, box: Sides) {
    this.look(node, box);
    let place = this.places.get(node.id);
    if (!place) this.places.set(node.id, (place = {}));
    return place;
  }

  /**
   * To be told of each changed node: some show beyond their boxes. Text flows around objects and from frame to frame;
   * patterns are repeated, and symbols elsewhere, while edited.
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

/** Joins a rectangle with those that it costs least to draw together with. */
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
