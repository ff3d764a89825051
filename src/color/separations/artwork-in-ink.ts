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

/** Artwork to convert to inks, as the canvas shows it. */
export interface Artwork {
  /** Identifies the artwork within its document. */
  key: string;
  doc: DocumentView;
  nodes: readonly (Node | undefined)[];
  /** Decides which leaf nodes are drawn. */
  leafFilter?(id: string): boolean;
  /** A node that is drawn on top with all its contents. */
  top?: Node | null;
  /** False for the contents of a group that is composited separately. */
  isOnPaper: boolean;
}

/** Pixels converted to process inks. */
export interface InkedPixels {
  /** The paper white left by each of the four inks, one byte per ink. */
  papers: Uint32Array;
  /** The opacity of each pixel. */
  alpha: Uint8ClampedArray;
}

/** The mapping from document coordinates to pixels. */
interface Place {
  transform: Readonly<Matrix>;
  scale: number;
}

/** The maximum number of cached pixels. All plates of a document request the same ones. */
const MOST_PIXELS = 2 ** 24;

/** Converts artwork to inks once for all plates of a press. */
export class ArtworkInInk {
  private readonly kept = new Map<string, InkedPixels>();
  private press: Press | null = null;
  private pixels = 0;

  /** `rect` must have whole pixels. Without a press, only the alpha channel is valid. */
  get(artwork: Artwork, rect: Rect, place: Place, press: Press | null): InkedPixels {
    if (press !== this.press) this.forget();
    this.press = press;
    // Fonts that load late change artwork without changing the document.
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

/** Returns an empty bitmap of the given size. Reuses the last one if it has the same size. */
function boardFor(width: number, height: number): OffscreenLayer {
  const { canvas, context } = board ?? {};
  // Safe to share, since conversions never overlap.
  if (canvas?.width !== width || canvas.height !== height)
    board = newLayer(width, height, { willReadFrequently: true });
  else context!.reset();
  return board!;
}
