/** The region outside the image. */
export const OUTSIDE = -2;

/**
 * A border between two regions, as a chain of pixel corners between two junctions where three or more regions
 * meet. Both regions share the chain, so that there are no gaps between them.
 */
export interface Chain {
  /** The corners as alternating x and y. Closed chains repeat the first corner at the end. */
  pts: number[];
  /** The regions on both sides. */
  left: number;
  right: number;
  closed: boolean;
  /** The index of the corner at each end, and the direction of the chain there. */
  start: number;
  startDirection: number;
  end: number;
  endDirection: number;
}

/** A chain as part of a loop. If `forward` is set, the region is on its left. */
export interface LoopStep {
  chain: number;
  forward: boolean;
}

/** East, south, west and north, in clockwise order. */
const DIRECTIONS = [0, 1, 2, 3];
const STEP_X = [1, 0, -1, 0];
const STEP_Y = [0, 1, 0, -1];

/** All borders of a region map. */
export class BoundaryChains {
  readonly chains: Chain[] = [];
  readonly width: number;
  readonly height: number;
  /** The number of corners per row, plus one to separate the rows. */
  readonly stride: number;
  /**
   * The regions with a margin around them. In this grid, a corner has the same index as the pixel above and
   * to the left of it, so no bounds checks are needed to find the four pixels around it.
   */
  private readonly cells: Int32Array;
  /**
   * For each direction, the index offset to the next corner, and to the pixels on the left and right of the
   * edge.
   */
  private readonly steps: readonly number[];
  private readonly lefts: readonly number[];
  private readonly rights: readonly number[];
  /** The chain of each pixel edge. */
  private readonly owners: Int32Array;

  constructor(region: Int32Array, width: number, height: number) {
    this.width = width;
    this.height = height;
    const stride = width + 2;
    this.stride = stride;
    this.cells = new Int32Array(stride * (height + 2) + 1).fill(OUTSIDE);
    for (let y = 0; y < height; y++)
      this.cells.set(region.subarray(y * width, (y + 1) * width), (y + 1) * stride + 1);
    this.steps = [1, stride, -1, -stride];
    this.lefts = [1, stride + 1, stride, 0];
    this.rights = [stride + 1, stride, 0, 1];
    this.owners = new Int32Array(2 * stride * (height + 2)).fill(-1);
    this.extractChains();
  }

  /** Returns the loops around each region: one for its outer border and one for each hole. */
  regionLoops(count: number): LoopStep[][][] {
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

  /** Returns the signed area of a loop: negative for outer borders, positive for holes. */
  loopSignedArea(loop: readonly LoopStep[]): number {
    let sum = 0;
    for (const { chain, forward } of loop) {
      const { pts } = this.chains[chain];
      let part = 0;
      for (let i = 2; i < pts.length; i += 2) part += pts[i - 2] * pts[i + 1] - pts[i] * pts[i - 1];
      sum += forward ? part : -part;
    }
    return sum / 2;
  }

  private extractChains(): void {
    const { cells, stride } = this;
    const corners = stride * (this.height + 1);
    const isJunction = new Uint8Array(corners);
    for (let corner = 0; corner < corners; corner++) {
      const [a, b] = [cells[corner], cells[corner + 1]];
      const [c, d] = [cells[corner + stride + 1], cells[corner + stride]];
      const ways = Number(a !== b) + Number(b !== c) + Number(c !== d) + Number(d !== a);
      if (ways > 2) isJunction[corner] = 1;
    }
    for (let corner = 0; corner < corners; corner++)
      if (isJunction[corner]) for (const way of DIRECTIONS) this.follow(corner, way, isJunction);
    // The remaining borders are closed and have no junctions.
    for (let corner = 0; corner < corners; corner++) this.follow(corner, 0, isJunction);
  }

  private leftOf(corner: number, direction: number): number {
    return this.cells[corner + this.lefts[direction]];
  }

  private rightOf(corner: number, direction: number): number {
    return this.cells[corner + this.rights[direction]];
  }

  private isEdge(corner: number, direction: number): boolean {
    return this.leftOf(corner, direction) !== this.rightOf(corner, direction);
  }

  /** Returns the index of an edge, which is the same in both directions. */
  private edge(corner: number, direction: number): number {
    return 2 * (direction > 1 ? corner + this.steps[direction] : corner) + (direction & 1);
  }

  private follow(start: number, startDirection: number, isJunction: Uint8Array): void {
    if (!this.isEdge(start, startDirection) || this.owners[this.edge(start, startDirection)] >= 0) return;
    const left = this.leftOf(start, startDirection);
    const right = this.rightOf(start, startDirection);
    let x = start % this.stride;
    let y = Math.floor(start / this.stride);
    const pts = [x, y];
    let corner = start;
    let direction = startDirection;
    for (;;) {
      this.owners[this.edge(corner, direction)] = this.chains.length;
      corner += this.steps[direction];
      x += STEP_X[direction];
      y += STEP_Y[direction];
      pts.push(x, y);
      if (isJunction[corner] || corner === start) break;
      direction = this.onward(corner, direction);
    }
    const closed = corner === start && !isJunction[start];
    this.chains.push({
      pts,
      left,
      right,
      closed,
      start,
      startDirection,
      end: corner,
      endDirection: direction,
    });
  }

  /** Returns the direction in which a chain continues from a corner that isn't a junction. */
  private onward(corner: number, direction: number): number {
    if (this.isEdge(corner, direction)) return direction;
    const right = (direction + 1) % 4;
    return this.isEdge(corner, right) ? right : (direction + 3) % 4;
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

  /**
   * Returns the next chain of a loop. Turns left where possible, so that the loop only includes pixels that
   * share an edge.
   */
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
