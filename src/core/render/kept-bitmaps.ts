/** A cache of bitmaps. Above its memory limit, the least recently used ones are dropped. */
export class KeptBitmaps {
  private readonly canvases = new Set<HTMLCanvasElement>();
  private readonly mostBytes: number;
  private bytes = 0;

  constructor(mostBytes: number) {
    this.mostBytes = mostBytes;
  }

  has(canvas: HTMLCanvasElement): boolean {
    return this.canvases.has(canvas);
  }

  /** Adds a bitmap, or marks it as the most recently used one. */
  keep(canvas: HTMLCanvasElement): void {
    if (!this.canvases.delete(canvas)) this.bytes += sizeOf(canvas);
    this.canvases.add(canvas);
    for (const oldest of this.canvases) {
      if (this.bytes <= this.mostBytes || oldest === canvas) return;
      this.forget(oldest);
    }
  }

  forget(canvas: HTMLCanvasElement): void {
    if (!this.canvases.delete(canvas)) return;
    this.bytes -= sizeOf(canvas);
    // A size of 0 frees the memory at once.
    canvas.width = canvas.height = 0;
  }
}

function sizeOf({ width, height }: HTMLCanvasElement): number {
  return 4 * width * height;
}
