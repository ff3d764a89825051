import { clamp } from '../../base/numbers';
import { hexToRgb } from '../../engines/paint/color';
import { newLayer, type OffscreenLayer } from './offscreen-layers';

/**
 * A bitmap whose pixels are set directly. For thousands of small marks this takes a fraction of the time of
 * canvas drawing. All positions and sizes are in pixels of the canvas.
 */
export class PixelBoard {
  private readonly layer: OffscreenLayer;
  private readonly image: ImageData;
  private readonly pixels: Uint32Array;
  private readonly width: number;
  private readonly height: number;
  private readonly discs = new Map<number, Int32Array>();

  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
    this.layer = newLayer(width, height);
    this.image = new ImageData(width, height);
    this.pixels = new Uint32Array(this.image.data.buffer);
  }

  fits({ width, height }: HTMLCanvasElement): boolean {
    return this.width === width && this.height === height;
  }

  /** Draws a square with a border of another color. */
  square(left: number, top: number, side: number, border: number, edge: number, inside: number): void {
    const { width, height, pixels } = this;
    const [x0, x1] = [Math.max(0, left), Math.min(width, left + side)];
    for (let y = Math.max(0, top), end = Math.min(height, top + side); y < end; y++) {
      const onEdge = y < top + border || y >= top + side - border;
      for (let x = x0, at = y * width + x0; x < x1; x++, at++)
        pixels[at] = onEdge || x < left + border || x >= left + side - border ? edge : inside;
    }
  }

  /**
   * Draws a line whose width is a whole number of pixels. The two outermost pixels at each step share the
   * coverage of one, which smooths the edges.
   */
  line(x0: number, y0: number, x1: number, y1: number, color: number, width = 1): void {
    const steep = Math.abs(y1 - y0) > Math.abs(x1 - x0);
    let [from, to, across, end] = steep ? [y0, y1, x0, x1] : [x0, x1, y0, y1];
    if (from > to) [from, to, across, end] = [to, from, end, across];
    const slope = (end - across) / (to - from || 1);
    const last = Math.min(to, steep ? this.height : this.width);
    for (let at = Math.max(0, Math.floor(from)); at < last; at++) {
      const place = across + (at + 0.5 - from) * slope - width / 2;
      const pixel = Math.floor(place);
      const rest = Math.round(255 * (place - pixel));
      for (let i = 0; i <= width; i++) {
        const alpha = i === 0 ? 255 - rest : i === width ? rest : 255;
        if (steep) this.cover(pixel + i, at, color, alpha);
        else this.cover(at, pixel + i, color, alpha);
      }
    }
  }

  disc(cx: number, cy: number, radius: number, color: number): void {
    const { width, height, pixels } = this;
    const reach = Math.ceil(radius);
    const [x, y] = [Math.round(cx - 0.5), Math.round(cy - 0.5)];
    if (x < reach || y < reach || x >= width - reach || y >= height - reach) return;
    let disc = this.discs.get(radius);
    if (!disc) this.discs.set(radius, (disc = discCoverage(radius, width)));
    const center = y * width + x;
    const bare = color & 0xffffff;
    for (let i = 0; i < disc.length; i += 2) {
      const at = center + disc[i];
      const alpha = disc[i + 1];
      if (pixels[at] >>> 24 < alpha) pixels[at] = (bare | (alpha << 24)) >>> 0;
    }
  }

  /** Draws the board onto a context and clears it. */
  drawTo(context: CanvasRenderingContext2D): void {
    this.layer.context.putImageData(this.image, 0, 0);
    context.save();
    context.resetTransform();
    context.drawImage(this.layer.canvas, 0, 0);
    context.restore();
    this.pixels.fill(0);
  }

  /** Colors a pixel. Where marks overlap, the most opaque one wins. */
  private cover(x: number, y: number, color: number, alpha: number): void {
    if (x < 0 || y < 0 || x >= this.width || y >= this.height) return;
    const at = y * this.width + x;
    if (this.pixels[at] >>> 24 < alpha) this.pixels[at] = ((color & 0xffffff) | (alpha << 24)) >>> 0;
  }
}

/** Returns a color in the byte order of `ImageData`, or null if it isn't written as `#rrggbb`. */
export function pixelColor(color: string): number | null {
  if (!/^#[0-9a-f]{6}$/i.test(color)) return null;
  const { r, g, b } = hexToRgb(color);
  return ((255 << 24) | (b << 16) | (g << 8) | r) >>> 0;
}

/**
 * Returns the pixels that a disc covers: for each, its offset from the center in a bitmap of this width, and
 * its coverage.
 */
function discCoverage(radius: number, width: number): Int32Array {
  const reach = Math.ceil(radius);
  const covered: number[] = [];
  for (let y = -reach; y <= reach; y++) {
    for (let x = -reach; x <= reach; x++) {
      const alpha = Math.round(255 * clamp(radius + 0.5 - Math.hypot(x, y), 0, 1));
      if (alpha) covered.push(y * width + x, alpha);
    }
  }
  return Int32Array.from(covered);
}
