/** A bitmap to draw on before it is composited. */
export interface OffscreenLayer {
  canvas: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
}

const BUCKET = 64;
const MOST_LAYERS = 512;

/**
 * Reuses offscreen layers. Their sides are rounded up, so that objects of similar size share them. The number
 * and the memory of unused layers are limited.
 *
 * Browsers only record drawing commands. Changing a layer that was just drawn onto a canvas forces them to
 * execute everything recorded there, which takes far longer than most objects. So released layers rest until
 * the drawing pass is over, as long as they take less than a quarter of the memory.
 */
export class LayerPool {
  /** Unused layers, in the order in which they were released. */
  private readonly kept: OffscreenLayer[] = [];
  private readonly resting = new Set<OffscreenLayer>();
  private readonly mostBytes: number;
  private bytes = 0;
  private restingBytes = 0;

  constructor(mostBytes = 256 * 2 ** 20) {
    this.mostBytes = mostBytes;
  }

  /** Returns an empty layer of at least this size with default settings. */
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
      // A size of 0 frees the memory at once instead of at the next garbage collection.
      oldest.canvas.width = oldest.canvas.height = 0;
    }
  }

  private rest(layer: OffscreenLayer): void {
    if (this.resting.has(layer)) return;
    // A drawing pass is synchronous, so it is over when microtasks run.
    if (!this.resting.size)
      queueMicrotask(() => {
        this.resting.clear();
        this.restingBytes = 0;
      });
    this.resting.add(layer);
    this.restingBytes += bytesOf(layer);
  }
}

/** The layers for drawing nodes. */
export const offscreenLayerPool = new LayerPool();

/** Creates a layer of exactly this size outside any pool. */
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
