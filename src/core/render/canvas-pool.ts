/** Reuses bitmaps of one size. Keeps at most four unused ones. */
export class CanvasPool {
  private readonly kept: HTMLCanvasElement[] = [];
  private width: number;
  private height: number;

  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
  }

  resize(width: number, height: number): void {
    if (width === this.width && height === this.height) return;
    this.width = width;
    this.height = height;
    this.kept.length = 0;
  }

  /** Returns an empty bitmap without a transform. */
  acquire(): HTMLCanvasElement {
    const canvas = this.kept.pop() ?? document.createElement('canvas');
    canvas.width = this.width;
    canvas.height = this.height;
    return canvas;
  }

  release(canvas: HTMLCanvasElement): void {
    if (this.kept.length < 4 && canvas.width === this.width && canvas.height === this.height)
      this.kept.push(canvas);
  }
}
