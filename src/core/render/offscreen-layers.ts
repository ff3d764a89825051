/** A bitmap to draw on before it is composited. */
export interface OffscreenLayer {
  canvas: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
}

const BUCKET = 64;
const MOST_LAYERS = 24;

/**
 * Layers that are used again and again. Their sides are rounded up, so that objects of about one size share them;
 * what is kept for later is limited by number and by memory.
 */
export class LayerPool {
  private readonly free = new Map<string, OffscreenLayer[]>();
  private readonly mostBytes: number;
  private count = 0;
  private bytes = 0;

  constructor(mostBytes = 256 * 2 ** 20) {
    this.mostBytes = mostBytes;
  }

  /** An empty layer of at least this size, in the state of a new context. */
  acquire(width: number, height: number): OffscreenLayer {
    const w = Math.max(1, Math.ceil(width / BUCKET)) * BUCKET;
    const h = Math.max(1, Math.ceil(height / BUCKET)) * BUCKET;
    const layer = this.free.get(`${w}x${h}`)?.pop();
    if (!layer) return newLayer(w, h);
    this.count--;
    this.bytes -= bytesOf(layer);
    layer.context.reset();
    return layer;
  }

  release(layer: OffscreenLayer | null | undefined): void {
    if (!layer) return;
    const { width, height } = layer.canvas;
    const bytes = bytesOf(layer);
    if (this.count >= MOST_LAYERS || this.bytes + bytes > this.mostBytes) {
      // Without a size the bitmap's memory is free at once, not only after the next garbage collection.
      layer.canvas.width = layer.canvas.height = 0;
      return;
    }
    const key = `${width}x${height}`;
    const bucket = this.free.get(key);
    if (bucket) bucket.push(layer);
    else this.free.set(key, [layer]);
    this.count++;
    this.bytes += bytes;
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
