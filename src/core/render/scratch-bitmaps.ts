import { newLayer } from './offscreen-layers';

/** Named bitmaps of the size of the canvas, reused from one drag to the next. */
export class ScratchBitmaps {
  private readonly contexts = new Map<string, CanvasRenderingContext2D>();
  private readonly art: HTMLCanvasElement;

  constructor(art: HTMLCanvasElement) {
    this.art = art;
  }

  /**
   * Returns the bitmap with that name in the current size of the canvas. It may still contain an old drawing.
   */
  get(name: string): CanvasRenderingContext2D {
    const { width, height } = this.art;
    let context = this.contexts.get(name);
    if (context?.canvas.width !== width || context.canvas.height !== height) {
      context = newLayer(width, height).context;
      this.contexts.set(name, context);
    }
    return context;
  }

  /** Copies the canvas onto the bitmap with that name. */
  copy(name: string): HTMLCanvasElement {
    const context = this.get(name);
    context.globalCompositeOperation = 'copy';
    context.drawImage(this.art, 0, 0);
    return context.canvas;
  }

  clear(): void {
    this.contexts.clear();
  }
}
