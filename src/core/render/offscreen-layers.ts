/** A bitmap to draw on before it is composited. */
export interface OffscreenLayer {
  canvas: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
}

const BUCKET = 64;
const MOST_LAYERS = 512;

/**
 * Layers that are used again and again. Their sides are rounded up, so that objects of about one size share them;
 * what is kept for later is limited by number and by memory.
 *
 * Browsers only record what is drawn. Before a layer changes that a canvas has just taken in, all that was recorded there
 * has to be drawn, which takes far longer than most objects do. So layers rest until the pass is over, as long as a
 * quarter of the memory lasts.
 */
export class LayerPool {
  /** The one that was released first comes first. */
  private readonly kept: OffscreenLayer[] = [];
  private readonly resting = new Set<OffscreenLayer>();
  private readonly mostBytes: number;
  private bytes = 0;
  private restingBytes = 0;

  constructor(mostBytes = 256 * 2 ** 20) {
    this.mostBytes = mostBytes;
  }

  /** An empty layer of at least this size, in the state of a new context. */
  acquire(width: number, height: number): OffscreenLayer {
    const w = Math.max(1, Math.ceil(width / BUCKET)) * BUCKET;
    const h = Math.max(1, Math.ceil(height / BUCKET)) * BUCKET;
    const mayRest = this.resting.size < MOST_LAYERS / 2 && this.restingBytes < this.mostBytes / 4;
    const found = this.kept.findIndex(
      layer => layer.canvas.width === w && layer.canvas.height === h && !(mayRest && this.resting.has(layer)),
    );
    if (found < 0) return newLayer(w, h);
    const [layer] = this.kept.splice(found, 1);
    this.bytes -= bytesOf(layer);
    layer.context.reset();
    return layer;
  }

  release(layer: OffscreenLayer | null | undefined): void {
    if (!layer) return;
    this.rest(layer);
    this.kept.push(layer);
    this.bytes += bytesOf(layer);
    while (this.kept.length > MOST_LAYERS || this.bytes > this.mostBytes) {
      const oldest = this.kept.shift()!;
      this.bytes -= bytesOf(oldest);
      // Without a size the bitmap's memory is free at once, not only after the next garbage collection.
      oldest.canvas.width = oldest.canvas.height = 0;
    }
  }

  private rest(layer: OffscreenLayer): void {
    if (this.resting.has(layer)) return;
    // Whatever draws a pass does so without waiting.
    if (!this.resting.size)
      queueMicrotask(() => {
        this.resting.clear();
        this.restingBytes = 0;
      });
    this.resting.add(layer);
    this.restingBytes += bytesOf(layer);
  }
}

/** The layers of all node drawing. */
export const offscreenLayerPool = new LayerPool();

/** A layer of exactly this size outside any pool. */
export function newLayer(
  width: number,
  height: number,
  settings?: CanvasRenderingContext2DSettings,
): OffscreenLayer {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  return { canvas, context: canvas.getContext('2d', settings)! };
}

function bytesOf({ canvas }: OffscreenLayer): number {
  return canvas.width * canvas.height * 4;
}
