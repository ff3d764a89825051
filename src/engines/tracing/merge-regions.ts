/**
 * Connected areas of pixels with the same label, numbered from the top left. Diagonal neighbors aren't
 * connected.
 */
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
  const label = new Int32Array(comp.length);
  const area = new Int32Array(comp.length);
  for (let pixel = 0; pixel < comp.length; pixel++) {
    const first = comp[pixel];
    const own = first === pixel ? count++ : comp[first];
    comp[pixel] = own;
    label[own] = labels[pixel];
    area[own]++;
  }
  return { comp, count, label: label.slice(0, count), area: area.slice(0, count) };
}

/** Finds the first pixel of each pixel's component (union–find). */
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
  /** Returns how different two labels are. Used to choose between neighbors with equally long borders. */
  distance?(a: number, b: number): number;
}

export interface MergedRegions {
  /** The region of each pixel. */
  region: Int32Array;
  regions: { label: number; area: number }[];
}

/** Merges small areas into their neighbors. Increases the size limit until there are at most `maxRegions`. */
export function mergeRegions(
  components: Components,
  width: number,
  height: number,
  { minArea = 1, maxRegions = width * height, distance = () => 0 }: MergeOptions = {},
): MergedRegions {
  const merging = new Merging(components, width, distance);
  let limit = minArea;
  merging.swallowBelow(limit);
  while (merging.left > maxRegions) {
    limit = Math.ceil(limit * 1.6) + 1;
    merging.swallowBelow(limit);
  }
  return merging.result();
}

/**
 * Tracks which areas have been merged. Finds neighbors by visiting the pixels of an area, and only for small
 * areas. This takes one number per pixel, while neighbor lists for a million specks would take hundreds of
 * megabytes.
 */
class Merging {
  left: number;
  private readonly components: Components;
  private readonly width: number;
  private readonly distance: Required<MergeOptions>['distance'];
  private readonly owner: Int32Array;
  private readonly area: Int32Array;
  /** The pixels of each area as a linked list that ends with −1. */
  private readonly next: Int32Array;
  private readonly first: Int32Array;
  private readonly last: Int32Array;
  /**
   * For the current area, the number of edges that it shares with each other area, and the position of the
   * first one.
   */
  private readonly shared: Int32Array;
  private readonly met: Int32Array;
  private readonly found: number[] = [];

  constructor(components: Components, width: number, distance: Required<MergeOptions>['distance']) {
    this.components = components;
    this.width = width;
    this.distance = distance;
    const { comp, count, area } = components;
    this.left = count;
    this.owner = Int32Array.from({ length: count }, (_, id) => id);
    this.area = area.slice();
    this.next = new Int32Array(comp.length).fill(-1);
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

  /**
   * Merges areas below the limit, smallest first. Merged areas are larger and are therefore visited again
   * later.
   */
  swallowBelow(limit: number): void {
    const waiting: number[][] = Array.from({ length: limit }, () => []);
    for (let id = 0; id < this.owner.length; id++)
      if (this.owner[id] === id && this.area[id] < limit) waiting[this.area[id]].push(id);
    for (const [area, ids] of waiting.entries())
      for (const id of ids) {
        if (this.owner[id] !== id || this.area[id] !== area) continue;
        const into = this.neighbourOf(id);
        if (into < 0) continue;
        this.owner[id] = into;
        this.area[into] += area;
        this.next[this.last[into]] = this.first[id];
        this.last[into] = this.last[id];
        this.left--;
        if (this.area[into] < limit) waiting[this.area[into]].push(into);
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

  /** Returns the neighbor with the longest common border, then the most similar one, then the first one. */
  private neighbourOf(id: number): number {
    const { width, next, found, shared } = this;
    const total = next.length;
    for (let pixel = this.first[id]; pixel >= 0; pixel = next[pixel]) {
      const x = pixel % width;
      if (pixel >= width) this.meet(id, pixel - width, 2 * (pixel - width) + 1);
      if (x > 0) this.meet(id, pixel - 1, 2 * (pixel - 1));
      if (x < width - 1) this.meet(id, pixel + 1, 2 * pixel);
      if (pixel + width < total) this.meet(id, pixel + width, 2 * pixel + 1);
    }
    let best = -1;
    for (const other of found) if (best < 0 || this.isNearer(id, other, best)) best = other;
    for (const other of found) shared[other] = 0;
    found.length = 0;
    return best;
  }

  /** Counts an edge between the current area and the area of another pixel. */
  private meet(id: number, pixel: number, turn: number): void {
    const other = this.find(this.components.comp[pixel]);
    if (other === id) return;
    if (!this.shared[other]++) {
      this.found.push(other);
      this.met[other] = turn;
    } else if (turn < this.met[other]) this.met[other] = turn;
  }

  private isNearer(id: number, a: number, b: number): boolean {
    const { shared, met, distance } = this;
    if (shared[a] !== shared[b]) return shared[a] > shared[b];
    const { label } = this.components;
    const difference = distance(label[id], label[a]) - distance(label[id], label[b]);
    return difference ? difference < 0 : met[a] < met[b];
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
