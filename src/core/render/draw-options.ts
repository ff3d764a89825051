import type { LayerNode } from '../document/node';
import type { Repaint } from '../editor/editor-types';
import type { Rect } from '../geometry/types';

/** A range of indexes in a document's paint order, including both ends. */
export interface PaintRange {
  order: ReadonlyMap<string, number>;
  from: number;
  to: number;
}

/** What is drawn, and how. Used for the canvas, exports, thumbnails, previews and masks. */
export interface DrawOptions {
  /** Skips nodes whose visual bounds don't touch this document rectangle. */
  viewRect?: Rect;
  /** `viewRect` is only a part of what is visible. */
  isPart?: boolean;
  /** Draws outlines only. */
  outline?: boolean;
  /** Line width of outline drawing in document units. */
  hairline?: number;
  outlineColor?: string;
  /** Device pixels per document unit; absent means 1. */
  scale?: number;
  /** Minimum line width in device pixels, so that fine drawings remain visible when zoomed out. */
  thinnest?: number;
  /** Allows lines of text that are too small to read to be drawn as bars. */
  textAsBars?: boolean;
  skip?: ReadonlySet<string>;
  repaint?: Repaint | null;
  /** Draws only these nodes with their descendants; absent means all layers. */
  roots?: readonly string[];
  /** Id of the last node in the paint order that is drawn; absent means all. */
  upTo?: string;
  /** Decides whether a leaf is drawn. */
  leafFilter?: ((id: string) => boolean) | null;
  /** A range outside which `leafFilter` rejects all leaves. It isn't called for those. */
  paintRange?: PaintRange | null;
  /** Clip groups that are drawn without clipping, since something else clips them. */
  unclipped?: ReadonlySet<string>;
  /** Simulates how overprinting inks mix. */
  overprint?: boolean;
  imagesInOutline?: boolean;
  /** Percentage by which images are dimmed. */
  dimImages?: number;
  /** Applies the `antialias` setting of text. */
  textHints?: boolean;
  layerFilter?: (layer: LayerNode) => boolean;
  /** Applies the settings of layers for outlines and dimmed images. Only the canvas sets it. */
  layerModes?: boolean;
  /**
   * Filters may be missing or rough at first. The value identifies the caller, who redraws when they are done
   * (`pictureHook`).
   */
  drafts?: string;
  /**
   * Throws all errors. On screen, nodes that can't be drawn are left out. Exports set this, since a failed
   * export is better than a file with a missing part.
   */
  strict?: boolean;
}

/** The thinnest line that is still visible on a screen, in device pixels. */
export const THINNEST_LINE = 0.4;

/** Returns the minimum width of lines in document units. */
export function thinnestLine({ thinnest = 0, scale = 1 }: DrawOptions): number {
  return thinnest / scale;
}
