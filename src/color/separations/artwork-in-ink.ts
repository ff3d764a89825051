import { boundsVersion } from '../../core/bounds/node-bounds';
import { transformRectBounds } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { invertMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import { imagesMissedBy } from '../../core/render/decoded-images';
import { drawNode } from '../../core/render/draw-node';
import { newLayer, type OffscreenLayer } from '../../core/render/offscreen-layers';
import { type Press, papersUnder } from '../../engines/color/icc/press';

/** Some artwork of a document as the canvas shows it. */
export interface Artwork {
  /** Tells it from others of the same document. */
  key: string;
  doc: DocumentView;
  nodes: readonly (Node | undefined)[];
  /** Decides which leaves of these nodes are drawn. */
  leafFilter?(id: string): boolean;
  /** Is drawn above them, with all that it holds. */
  top?: Node | null;
  /** False for what a group holds, which is put together before it comes onto the page. */
  isOnPaper: boolean;
}

/** Pixels of artwork as a press prints them. */
export interface InkedPixels {
  /** How light the paper stays beneath each of the four inks, as the bytes of a word. */
  papers: Uint32Array;
  /** What it covers. */
  alpha: Uint8ClampedArray;
}

/** How drawing comes from a document to pixels. */
interface Place {
  transform: Readonly<Matrix>;
  scale: number;
}

/** All plates ask for the same pixels; more than these are made again. */
const MOST_PIXELS = 2 ** 24;

/** Converts artwork once for all plates of a press. */
export class ArtworkInInk {
  private readonly kept = new Map<string, InkedPixels>();
  private press: Press | null = null;
  private pixels = 0;

  /** `rect` is in pixels, whole ones. Without a press only what the artwork covers is told. */
  get(artwork: Artwork, rect: Rect, place: Place, press: Press | null): InkedPixels {
    if (press !== this.press) this.forget();
    this.press = press;
    // Fonts that arrive late change artwork whose document stays the same.
    const key = [boundsVersion(), artwork.key, rect.x, rect.y, rect.w, rect.h, ...place.transform].join();
    const known = this.kept.get(key);
    if (known) return known;
    const { inked, isComplete } = convert(artwork, rect, place, press);
    if (isComplete) this.keep(key, inked);
    return inked;
  }

  private forget(): void {
    this.kept.clear();
    this.pixels = 0;
  }

  private keep(key: string, inked: InkedPixels): void {
    this.kept.set(key, inked);
    this.pixels += inked.papers.length;
    for (const [oldest, { papers }] of this.kept) {
      if (this.pixels <= MOST_PIXELS || oldest === key) return;
      this.kept.delete(oldest);
      this.pixels -= papers.length;
    }
  }
}

function convert(
  { doc, nodes, leafFilter, top, isOnPaper }: Artwork,
  rect: Rect,
  { transform: [a, b, c, d, e, f], scale }: Place,
  press: Press | null,
): { inked: InkedPixels; isComplete: boolean } {
  const { x, y, w, h } = rect;
  const { context } = boardFor(w, h);
  const place: Matrix = [a, b, c, d, e - x, f - y];
  const viewRect = transformRectBounds({ x: 0, y: 0, w, h }, invertMatrix(place));
  const options = { viewRect, scale, hairline: 1 / scale, overprint: true, textHints: true };
  const { loading } = imagesMissedBy(() => {
    if (isOnPaper) {
      context.fillStyle = '#ffffff';
      context.fillRect(0, 0, w, h);
    }
    context.setTransform(...place);
    for (const node of nodes) drawNode(context, doc, node, { ...options, leafFilter });
    if (top) drawNode(context, doc, top, options);
  });
  const { data } = context.getImageData(0, 0, w, h);
  const words = new Uint32Array(data.buffer);
  const papers = press ? papersUnder(words, press) : words;
  const alpha = Uint8ClampedArray.from(words, (_, i) => data[4 * i + 3]);
  return { inked: { papers, alpha }, isComplete: !loading.length };
}

let board: OffscreenLayer | null = null;

/** An empty bitmap of this size. Most are as large as the one before. */
function boardFor(width: number, height: number): OffscreenLayer {
  const { canvas, context } = board ?? {};
  // While artwork is drawn there, nothing else is converted.
  if (canvas?.width !== width || canvas.height !== height)
    board = newLayer(width, height, { willReadFrequently: true });
  else context!.reset();
  return board!;
}
