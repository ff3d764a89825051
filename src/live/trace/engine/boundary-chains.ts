/** The region beyond the edge of the picture. */
export const OUTSIDE = -2;

/**
 * A border between two regions from one corner of the pixels to another, between places where three or more meet. Both
 * regions use the same one, so that they join without gaps.
 */
export interface Chain {
  /** All its corners, x and y in turn; a closed one repeats its first at the end. */
  pts: number[];
  /** The regions on its two sides. */
  left: number;
  right: number;
  closed: boolean;
  /** The number of the corner at each end, and the direction in which the chain passes there. */
  start: number;
  startDirection: number;
  end: number;
  endDirection: number;
}

/** One chain of a loop; `forward` has the region on its left. */
export interface LoopStep {
  chain: number;
  forward: boolean;
}

/** East, south, west and north, and where from a corner the pixels to the left and right of such a step lie. */
const STEP_X = [1, 0, -1, 0];
const STEP_Y = [0, 1, 0, -1];
const LEFT_X = [0, 0, -1, -1];
const LEFT_Y = [-1, 0, 0, -1];
const RIGHT_X = [0, -1, -1, 0];
const RIGHT_Y = [0, 0, -1, -1];

/** All borders of a region map. */
export class BoundaryChains {
  readonly chains: Chain[] = [];
  /** The corners in a row. */
  readonly stride: number;
  readonly width: number;
  readonly height: number;
  private readonly region: Int32Array;
  /** The chain of each edge of a pixel. */
  private readonly owners: Int32Array;

  constructor(region: Int32Array, width: number, height: number) {
    this.region = region;
    this.width = width;
    this.height = height;
    this.stride = width + 1;
    this.owners = new Int32Array(width * (height + 1) + this.stride * height).fill(-1);
    const corners = this.stride * (height + 1);
    const isJunction = new Uint8Array(corners);
    for (let corner = 0; corner < corners; corner++) {
      let ways = 0;
      for (let direction = 0; direction < 4; direction++) if (this.isEdge(corner, direction)) ways++;
      if (ways > 2) isJunction[corner] = 1;
    }
    for (let corner = 0; corner < corners; corner++)
      if (isJunction[corner])
        for (let direction = 0; direction < 4; direction++) this.follow(corner, direction, isJunction);
    // What is left are borders that meet no other.
    for (let corner = 0; corner < corners; corner++) this.follow(corner, 0, isJunction);
  }

  /** For each region the ways around it: one along its outer border, the others around its holes. */
  loops(count: number): LoopStep[][][] {
    const loops: LoopStep[][][] = Array.from({ length: count }, () => []);
    const walked = new Uint8Array(this.chains.length * 2);
    for (let chain = 0; chain < this.chains.length; chain++)
      for (const forward of [true, false]) {
        const { left, right } = this.chains[chain];
        const own = forward ? left : right;
        if (own !== OUTSIDE && !walked[2 * chain + (forward ? 0 : 1)])
          loops[own].push(this.walkAround(own, { chain, forward }, walked));
      }
    return loops;
  }

  /** Negative for the outer border of a region, positive for that of a hole. */
  loopArea(loop: readonly LoopStep[]): number {
    let sum = 0;
    for (const { chain, forward } of loop) {
      const { pts } = this.chains[chain];
      let part = 0;
      for (let i = 2; i < pts.length; i += 2) part += pts[i - 2] * pts[i + 1] - pts[i] * pts[i - 1];
      sum += forward ? part : -part;
    }
    return sum / 2;
  }

  private regionAt(x: number, y: number): number {
    return x < 0 || y < 0 || x >= this.width || y >= this.height ? OUTSIDE : this.region[y * this.width + x];
  }

  private leftOf(corner: number, direction: number): number {
    const x = corner % this.stride;
    return this.regionAt(x + LEFT_X[direction], (corner - x) / this.stride + LEFT_Y[direction]);
  }

  private rightOf(corner: number, direction: number): number {
    const x = corner % this.stride;
    return this.regionAt(x + RIGHT_X[direction], (corner - x) / this.stride + RIGHT_Y[direction]);
  }

  private isEdge(corner: number, direction: number): boolean {
    return this.leftOf(corner, direction) !== this.rightOf(corner, direction);
  }

  private neighbour(corner: number, direction: number): number {
    return corner + STEP_X[direction] + STEP_Y[direction] * this.stride;
  }

  /** The number of the edge, whichever way it is walked. */
  private edge(corner: number, direction: number): number {
    const from = direction > 1 ? this.neighbour(corner, direction) : corner;
    if (direction & 1) return this.width * (this.height + 1) + from;
    return from - Math.floor(from / this.stride);
  }

  private follow(start: number, startDirection: number, isJunction: Uint8Array): void {
    if (!this.isEdge(start, startDirection) || this.owners[this.edge(start, startDirection)] >= 0) return;
    const left = this.leftOf(start, startDirection);
    const right = this.rightOf(start, startDirection);
    const pts = [start % this.stride, Math.floor(start / this.stride)];
    let corner = start;
    let direction = startDirection;
    for (;;) {
      this.owners[this.edge(corner, direction)] = this.chains.length;
      corner = this.neighbour(corner, direction);
      pts.push(pts.at(-2)! + STEP_X[direction], pts.at(-1)! + STEP_Y[direction]);
      if (isJunction[corner] || corner === start) break;
      const back = (direction + 2) % 4;
      direction = [3, 2, 1, 0].find(way => way !== back && this.isEdge(corner, way))!;
    }
    const closed = corner === start && !isJunction[start];
    this.chains.push({
      ...{ pts, left, right, closed, start, startDirection },
      ...{ end: corner, endDirection: direction },
    });
  }

  private walkAround(own: number, first: LoopStep, walked: Uint8Array): LoopStep[] {
    const loop: LoopStep[] = [];
    let step: LoopStep | undefined = first;
    while (step && !walked[2 * step.chain + (step.forward ? 0 : 1)]) {
      walked[2 * step.chain + (step.forward ? 0 : 1)] = 1;
      loop.push(step);
      step = this.nextStep(own, step);
    }
    return loop;
  }

  /** Turning left where possible keeps a loop around pixels that touch by their edges. */
  private nextStep(own: number, { chain, forward }: LoopStep): LoopStep | undefined {
    const { start, startDirection, end, endDirection } = this.chains[chain];
    const [corner, heading] = forward ? [end, endDirection] : [start, (startDirection + 2) % 4];
    for (const turn of [3, 0, 1]) {
      const direction = (heading + turn) % 4;
      if (this.leftOf(corner, direction) !== own || this.rightOf(corner, direction) === own) continue;
      const next = this.owners[this.edge(corner, direction)];
      const { start: from, startDirection: way } = this.chains[next];
      return { chain: next, forward: from === corner && way === direction };
    }
    return undefined;
  }
}
