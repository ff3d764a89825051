import { newLayer } from './offscreen-layers';

/** Named bitmaps as large as the canvas, kept from one drag to the next. */
export class ScratchBitmaps {
  private readonly contexts = new Map<string, CanvasRenderingContext2D>();
  private readonly art: HTMLCanvasElement;

  constructor(art: HTMLCanvasElement) {
    this.art = art;
  }

  /** The bitmap of that name in the canvas's present size; it may still show what was drawn last. */
  get(name: string): CanvasRenderingContext2D {
    const { width, height } = this.art;
    let context = this.contexts.get(name);
    if (context?.canvas.width !== width || context.canvas.height !== height) {
      context = newLayer(width, height).context;
      this.contexts.set(name, context);
    }
    return context;
  }

  clear(): void {
    this.contexts.clear();
  }
}
