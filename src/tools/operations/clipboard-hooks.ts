import type { Document } from '../../core/document/document';
import type { Artboard, Asset, Subtree } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';

/** What one copy holds. The records are those of the source document; pasting gives them fresh ids. */
export interface ClipboardData {
  /** The copied objects from bottom to top, and the pieces of partly selected paths. */
  items: Subtree[];
  /** What the items cover, strokes not counted. */
  bounds: Rect | null;
  /** The active artboard of the source document. */
  artboard: Artboard | null;
  /** The pictures and other binary content that the copy refers to, by id. */
  assets: Record<string, Asset>;
  /** When the copy was made, in milliseconds since 1970; by it the program knows its own copy again. */
  stamp: number;
}

/** Lets a feature send what the copied nodes need beyond themselves; it declares its fields of the data itself. */
export interface ClipboardHook {
  /** Adds fields to the data; `rootIds` are the whole objects copied, without the pieces of paths. */
  copy?(doc: Document, rootIds: string[], data: ClipboardData): void;
  /**
   * Runs after `copy` of all hooks, for what anything in the data may refer to, and again for as long as any hook finds
   * more.
   */
  gather?(doc: Document, data: ClipboardData): void;
  /** Runs inside the transaction of a paste; answers other items to insert, or nothing to keep them. */
  paste?(doc: Document, data: ClipboardData, items: Subtree[]): Subtree[] | null | undefined;
  /** Names the layer that a pasted item goes into; nothing leaves the usual place. */
  targetLayer?(doc: Document, data: ClipboardData, item: Subtree): string | null | undefined;
}

/** Consulted in order. */
export const clipboardHooks: ClipboardHook[] = [];

/** The program's own clipboard, which outlives any document. */
export const clipboardStore: {
  data: ClipboardData | null;
  /** The last copy hasn't reached the system's clipboard: whatever that holds is older. */
  isAhead: boolean;
} = { data: null, isAhead: false };

/** Stands in what is written to the system's clipboard, followed by the copy's stamp. */
export const CLIPBOARD_MARKER = 'tessary-clip:';

/** Whether nothing newer than the program's own copy was copied anywhere, by the text on the system's clipboard. */
export function isNewestCopy(text: string): boolean {
  const { data, isAhead } = clipboardStore;
  return !!data && (isAhead || text.includes(`${CLIPBOARD_MARKER}${data.stamp}`));
}
