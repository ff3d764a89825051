import type { LayerNode } from '../document/node';
import type { Repaint } from '../editor/editor-types';
import type { Rect } from '../geometry/types';
import type { CanvasPool } from './canvas-pool';

/** Places in a document's paint order, both ends included. */
export interface PaintRange {
  order: ReadonlyMap<string, number>;
  from: number;
  to: number;
}

/** What is drawn and how; the same record serves the canvas, exports, thumbnails, previews and masks. */
export interface DrawOptions {
  /** Nodes whose visual bounds don't touch this document rectangle are left out. */
  viewRect?: Rect;
  /** More than that rectangle is in sight. */
  isPart?: boolean;
  /** Draw outlines only. */
  outline?: boolean;
  /** Line width of outline drawing in document units. */
  hairline?: number;
  outlineColor?: string;
  /** Device pixels per document unit; absent means 1. */
  scale?: number;
  /** Device pixels that lines are wide at least, so that a plan of a house seen whole isn't an empty page. */
  thinnest?: number;
  /** Lines of text that are too small to be read may be drawn as bars. */
  textAsBars?: boolean;
  layerPool?: CanvasPool;
  skip?: ReadonlySet<string>;
  repaint?: Repaint | null;
  /** All nodes that are shown, with what is below them; absent means all layers. */
  roots?: readonly string[];
  /** The last one in the paint order of which anything is shown; absent means that all are. */
  upTo?: string;
  /** Decides whether a leaf is drawn. */
  leafFilter?: ((id: string) => boolean) | null;
  /** Tells that `leafFilter` rejects all leaves outside this range, which then aren't even asked about. */
  paintRange?: PaintRange | null;
  /** Clip groups whose contents are drawn whole, since something else clips them. */
  unclipped?: ReadonlySet<string>;
  /** Show how overprinting inks mix. */
  overprint?: boolean;
  imagesInOutline?: boolean;
  /** Percentage by which images are faded. */
  dimImages?: number;
  /** Honour the `antialias` setting of text. */
  textHints?: boolean;
  layerFilter?: (layer: LayerNode) => boolean;
  /** Show each layer as it says: in outlines, with faded images. Only the canvas does. */
  layerModes?: boolean;
  /**
   * Effects that take long may be shown roughly first: whoever says his name here draws again when they are done
   * (`pictureHook`).
   */
  drafts?: string;
  /**
   * Let every error pass. On screen a node that can't be drawn is left out; a file with a silent hole is worse
   * than none, so exports set this.
   */
  strict?: boolean;
}

/** What still shows as a line on a screen, in device pixels. */
export const THINNEST_LINE = 0.4;

/** How wide the lines of artwork are drawn at least, in document units. */
export function thinnestLine({ thinnest = 0, scale = 1 }: DrawOptions): number {
  return thinnest / scale;
}
