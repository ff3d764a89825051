import { MinHeap } from './min-heap';

/** The areas of equal labels whose pixels touch by their edges, numbered from the top left. */
export interface Components {
  /** The component of each pixel. */
  comp: Int32Array;
  count: number;
  label: Int32Array;
  area: Int32Array;
}

export function labelComponents(labels: Int32Array, width: number, height: number): Components {
  const comp = new Int32Array(width * height);
  joinPixels(labels, width, comp);
  let count = 0;
  const label: number[] = [];
  const area: number[] = [];
  for (let pixel = 0; pixel < comp.length; pixel++) {
    const first = comp[pixel];
    const own = first === pixel ? count++ : comp[first];
    comp[pixel] = own;
    if (first === pixel) {
      label.push(labels[pixel]);
      area.push(1);
    } else area[own]++;
  }
  return { comp, count, label: Int32Array.from(label), area: Int32Array.from(area) };
}

/** Tells for each pixel the first one of its area. */
function joinPixels(labels: Int32Array, width: number, first: Int32Array): void {
  const firstOf = (pixel: number): number => {
    let at = pixel;
    while (first[at] !== at) {
      first[at] = first[first[at]];
      at = first[at];
    }
    return at;
  };
  for (let pixel = 0, x = 0; pixel < first.length; pixel++, x = x + 1 === width ? 0 : x + 1) {
    const own = labels[pixel];
    const joinsLeft = x > 0 && labels[pixel - 1] === own;
    const joinsAbove = pixel >= width && labels[pixel - width] === own;
    if (!joinsLeft) first[pixel] = joinsAbove ? firstOf(pixel - width) : pixel;
    else if (!joinsAbove || labels[pixel - width - 1] === own) first[pixel] = first[pixel - 1];
    else {
      const left = firstOf(pixel - 1);
      const above = firstOf(pixel - width);
      first[left] = first[above] = first[pixel] = Math.min(left, above);
    }
  }
  for (let pixel = 0; pixel < first.length; pixel++) first[pixel] = first[first[pixel]];
}

export interface MergeOptions {
  minArea?: number;
  maxRegions?: number;
  /** How unlike two labels are: decides between neighbours with equally long borders. */
  distance?(a: number, b: number): number;
}

export interface MergedRegions {
  /** The region of each pixel. */
  region: Int32Array;
  regions: { label: number; area: number }[];
}

/** Has small areas swallowed by their neighbours, and ever larger ones as long as there are too many. */
export function mergeRegions(
  components: Components,
  width: number,
  height: number,
  { minArea = 1, maxRegions = Number.POSITIVE_INFINITY, distance }: MergeOptions = {},
): MergedRegions {
  const { count } = components;
  const merging = new Merging(components, width, height, distance);
  if (count > 1 && (minArea > 1 || count > maxRegions)) {
    let limit = Math.max(1, minArea);
    merging.swallowBelow(limit);
    while (merging.left > maxRegions) {
      limit = Math.ceil(limit * 1.6) + 1;
      if (limit > width * height) break;
      merging.swallowBelow(limit);
    }
  }
  return merging.result();
}

/**
 * Who has swallowed whom. Only small areas ever look for a neighbour, and they do by walking their own pixels: that takes
 * one number for each pixel, where lists of neighbours for a million specks would take hundreds of megabytes.
 */
class Merging {
  left: number;
  private readonly components: Components;
  private readonly width: number;
  private readonly distance: MergeOptions['distance'];
  private readonly owner: Int32Array;
  private readonly area: Int32Array;
  /** The pixels of each area as a chain, −1 at its end. */
  private readonly next: Int32Array;
  private readonly first: Int32Array;
  private readonly last: Int32Array;
  /** How many edges the area looked at shares with others, and when the first of them was met. */
  private readonly shared: Int32Array;
  private readonly met: Int32Array;

  constructor(components: Components, width: number, height: number, distance: MergeOptions['distance']) {
    this.components = components;
    this.width = width;
    this.distance = distance;
    const { comp, count, area } = components;
    this.left = count;
    this.owner = Int32Array.from({ length: count }, (_, id) => id);
    this.area = area.slice();
    this.next = new Int32Array(width * height).fill(-1);
    this.first = new Int32Array(count).fill(-1);
    this.last = new Int32Array(count);
    this.shared = new Int32Array(count);
    this.met = new Int32Array(count);
    for (let pixel = 0; pixel < comp.length; pixel++) {
      const id = comp[pixel];
      if (this.first[id] < 0) this.first[id] = pixel;
      else this.next[this.last[id]] = pixel;
      this.last[id] = pixel;
    }
  }

  swallowBelow(limit: number): void {
    const heap = new MinHeap();
    for (let id = 0; id < this.owner.length; id++)
      if (this.owner[id] === id && this.area[id] < limit) heap.push(this.area[id], id);
    while (heap.size) {
      const id = heap.pop();
      if (this.owner[id] !== id || this.area[id] >= limit) continue;
      const into = this.neighbourOf(id);
      if (into < 0) continue;
      this.owner[id] = into;
      this.area[into] += this.area[id];
      this.next[this.last[into]] = this.first[id];
      this.last[into] = this.last[id];
      this.left--;
      if (this.area[into] < limit) heap.push(this.area[into], into);
    }
  }

  result(): MergedRegions {
    const { comp, label } = this.components;
    const region = new Int32Array(comp.length);
    const numbers = new Int32Array(this.owner.length).fill(-1);
    const regions: MergedRegions['regions'] = [];
    for (let pixel = 0; pixel < comp.length; pixel++) {
      const root = this.find(comp[pixel]);
      if (numbers[root] < 0) numbers[root] = regions.push({ label: label[root], area: 0 }) - 1;
      region[pixel] = numbers[root];
      regions[numbers[root]].area++;
    }
    return { region, regions };
  }

  /** The neighbour with the longest common border; of several the one most alike, then the one met first. */
  private neighbourOf(id: number): number {
    const { width, next, shared, met } = this;
    const { comp, label } = this.components;
    const found: number[] = [];
    const look = (pixel: number, turn: number) => {
      const other = this.find(comp[pixel]);
      if (other === id) return;
      if (!shared[other]++) {
        found.push(other);
        met[other] = turn;
      } else if (turn < met[other]) met[other] = turn;
    };
    for (let pixel = this.first[id]; pixel >= 0; pixel = next[pixel]) {
      const x = pixel % width;
      if (pixel >= width) look(pixel - width, 2 * (pixel - width) + 1);
      if (x > 0) look(pixel - 1, 2 * (pixel - 1));
      if (x < width - 1) look(pixel + 1, 2 * pixel);
      if (pixel + width < comp.length) look(pixel + width, 2 * pixel + 1);
    }
    const unlike = (other: number) => this.distance?.(label[id], label[other]) ?? 0;
    let best = -1;
    for (const other of found) {
      const order =
        best < 0
          ? -1
          : shared[best] - shared[other] || unlike(other) - unlike(best) || met[other] - met[best];
      if (order < 0) best = other;
    }
    for (const other of found) shared[other] = 0;
    return best;
  }

  private find(id: number): number {
    const { owner } = this;
    let root = id;
    while (owner[root] !== root) {
      owner[root] = owner[owner[root]];
      root = owner[root];
    }
    return root;
  }
}
