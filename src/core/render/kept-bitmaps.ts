/** Bitmaps that are kept to be drawn again. Beyond the memory that they may take, those used longest ago are given up. */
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

  /** Keeps a bitmap as the one used last. */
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
    // Without a size the bitmap's memory is free at once.
    canvas.width = canvas.height = 0;
  }
}

function sizeOf({ width, height }: HTMLCanvasElement): number {
  return 4 * width * height;
}
