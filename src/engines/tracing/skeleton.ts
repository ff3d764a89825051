/** A bitmap with one byte per pixel, which is 0 or 1. */
export interface Mask {
  data: Uint8Array;
  width: number;
  height: number;
}

/** A line of pixels as alternating x and y. Closed lines repeat the first pixel at the end. */
export interface Branch {
  pts: number[];
  closed: boolean;
  /** Whether each end is free, so that no other line continues from it. */
  freeStart: boolean;
  freeEnd: boolean;
}

/** Offsets of the eight neighbors, clockwise from the top. */
const AROUND_X = [0, 1, 1, 1, 0, -1, -1, -1];
const AROUND_Y = [-1, -1, 0, 1, 1, 1, 0, -1];
/** Order in which neighbors are tried when following a line: straight ones before diagonal ones. */
const AHEAD = [0, 2, 4, 6, 1, 3, 5, 7];

function bit({ data, width, height }: Mask, x: number, y: number): number {
  return x < 0 || y < 0 || x >= width || y >= height ? 0 : data[y * width + x];
}

/** Returns the number of set neighbors, and the number of changes from 0 to 1 around the pixel. */
function surroundings(mask: Mask, x: number, y: number): { count: number; crossings: number } {
  let [count, crossings] = [0, 0];
  let before = bit(mask, x + AROUND_X[7], y + AROUND_Y[7]);
  for (let i = 0; i < 8; i++) {
    const now = bit(mask, x + AROUND_X[i], y + AROUND_Y[i]);
    count += now;
    if (now && !before) crossings++;
    before = now;
  }
  return { count, crossings };
}

/** Thins shapes to lines that are one pixel wide (Zhang–Suen algorithm). */
export function thinSkeleton(mask: Mask): void {
  const { data, width } = mask;
  const at = (i: number, way: number) =>
    bit(mask, (i % width) + AROUND_X[way], Math.floor(i / width) + AROUND_Y[way]);
  let candidates: number[] = [];
  for (let i = 0; i < data.length; i++) if (data[i]) candidates.push(i);
  for (let round = 0; round < 1000; round++) {
    let hasChanged = false;
    for (const isFirst of [true, false]) {
      const cleared = candidates.filter(i => {
        const { count, crossings } = surroundings(mask, i % width, Math.floor(i / width));
        if (count < 2 || count > 6 || crossings !== 1) return false;
        const [north, east, south, west] = [at(i, 0), at(i, 2), at(i, 4), at(i, 6)];
        return isFirst
          ? !(north && east && south) && !(east && south && west)
          : !(north && east && west) && !(north && south && west);
      });
      for (const i of cleared) data[i] = 0;
      if (!cleared.length) continue;
      hasChanged = true;
      candidates = candidates.filter(i => data[i]);
    }
    if (!hasChanged) return;
  }
}

/** Returns the lines of a skeleton between its ends and junctions. */
export function skeletonBranches(skeleton: Mask): Branch[] {
  return new BranchWalk(skeleton).branches;
}

class BranchWalk {
  readonly branches: Branch[] = [];
  private readonly mask: Mask;
  private readonly isNode: Uint8Array;
  private readonly visited: Uint8Array;

  constructor(mask: Mask) {
    this.mask = mask;
    const { data, width } = mask;
    this.isNode = new Uint8Array(data.length);
    this.visited = new Uint8Array(data.length);
    const set = Array.from(data.keys()).filter(i => data[i]);
    for (const i of set) {
      const { count, crossings } = surroundings(mask, i % width, Math.floor(i / width));
      if (count < 2 || crossings !== 2) this.isNode[i] = 1;
    }
    for (const node of set) if (this.isNode[node]) this.leave(node);
    for (const i of set) if (!this.isNode[i] && !this.visited[i]) this.goRound(i);
  }

  private leave(node: number): void {
    for (let way = 0; way < 8; way++) {
      const next = this.neighbour(node, way);
      if (next < 0) continue;
      if (this.isNode[next]) {
        if (next > node) this.add([node, next], false);
      } else if (!this.visited[next]) this.add(this.walk(node, next), false);
    }
  }

  private walk(node: number, next: number): number[] {
    const pixels = [node];
    let pixel = next;
    for (;;) {
      pixels.push(pixel);
      if (this.isNode[pixel]) return pixels;
      this.visited[pixel] = 1;
      const following = this.neighbours(pixel);
      const onward =
        following.find(each => !this.visited[each] && !this.isNode[each]) ??
        following.find(each => this.isNode[each] && (each !== node || pixels.length > 3));
      if (onward === undefined) return pixels;
      pixel = onward;
    }
  }

  private goRound(start: number): void {
    const pixels: number[] = [];
    for (let pixel: number | undefined = start; pixel !== undefined; ) {
      this.visited[pixel] = 1;
      pixels.push(pixel);
      pixel = this.neighbours(pixel).find(each => !this.visited[each] && !this.isNode[each]);
    }
    if (pixels.length >= 3) this.add([...pixels, start], true);
  }

  private add(pixels: readonly number[], closed: boolean): void {
    const { width } = this.mask;
    const isFree = (pixel: number) =>
      !closed && surroundings(this.mask, pixel % width, Math.floor(pixel / width)).count === 1;
    this.branches.push({
      pts: pixels.flatMap(pixel => [pixel % width, Math.floor(pixel / width)]),
      closed,
      freeStart: isFree(pixels[0]),
      freeEnd: isFree(pixels.at(-1)!),
    });
  }

  private neighbours(pixel: number): number[] {
    return AHEAD.map(way => this.neighbour(pixel, way)).filter(next => next >= 0);
  }

  /** Returns the index of a neighbor, or −1 if it isn't set. */
  private neighbour(pixel: number, way: number): number {
    const x = (pixel % this.mask.width) + AROUND_X[way];
    const y = Math.floor(pixel / this.mask.width) + AROUND_Y[way];
    return bit(this.mask, x, y) ? y * this.mask.width + x : -1;
  }
}
