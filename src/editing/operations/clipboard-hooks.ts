import type { Needs } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { Artboard, Subtree } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';

/**
 * The contents of one copy. Records keep the ids of the source document. Pasting assigns new ids, except
 * after a cut.
 */
export interface ClipboardData extends Needs {
  /** The copied objects and pieces of partly selected paths, from bottom to top. */
  items: Subtree[];
  /** The bounding box of the items without strokes. */
  bounds: Rect | null;
  /** The active artboard of the source document. */
  artboard: Artboard | null;
  /** True after a cut. The first paste then keeps the ids, so that references to the objects stay valid. */
  isCut?: boolean;
  /**
   * Time of the copy in milliseconds since 1970. Identifies the program's own data on the system clipboard.
   */
  stamp: number;
}

/**
 * Lets a feature add its own fields to copied data and adapt the data when it is pasted. Definitions used by
 * the artwork are copied through `definitionKinds`.
 */
export interface ClipboardHook {
  /** Adds fields to the data. `rootIds` are the wholly copied objects, without pieces of paths. */
  copy?(doc: Document, rootIds: string[], data: ClipboardData): void;
  /** Returns the data to insert. Runs inside the transaction of the paste. */
  paste?(doc: Document, data: ClipboardData): ClipboardData;
  /** Throws if the document can't accept the items. */
  check?(doc: Document, items: readonly Subtree[]): void;
  /** Adjusts the pasted objects to their new position. */
  placed?(doc: Document, ids: readonly string[]): void;
  /** Returns the target layer by the root id of an item. Items without one go to the default layer. */
  targetLayers?(doc: Document, data: ClipboardData, items: readonly Subtree[]): ReadonlyMap<string, string>;
}

/** Called in this order. */
export const clipboardHooks: ClipboardHook[] = [];

/** The internal clipboard, shared by all documents. */
export const clipboardStore: {
  data: ClipboardData | null;
  /** Text that was copied from a text object after `data`. */
  words: string;
  /** True if the last copy didn't reach the system clipboard, whose contents are therefore older. */
  isAhead: boolean;
} = { data: null, words: '', isAhead: false };

/** Precedes the stamp of a copy in the data on the system clipboard. */
export const CLIPBOARD_MARKER = 'tessary-clip:';

/**
 * Returns true if the internal clipboard holds the latest copy. `text` is the text on the system clipboard.
 */
export function isNewestCopy(text: string): boolean {
  const { data, isAhead } = clipboardStore;
  if (!data) return false;
  const words = copiedWords(data);
  const isWords = words !== '' && text.replace(/\r\n?/g, '\n') === words;
  return isAhead || isWords || text.includes(`${CLIPBOARD_MARKER}${data.stamp}`);
}

/** Returns the plain text of a copy that consists only of texts, otherwise an empty string. */
export function copiedWords({ items }: ClipboardData): string {
  const nodes = items.flatMap(item => item.nodes);
  const texts = nodes.map(node => (node.type === 'text' ? node.text : null));
  return texts.includes(null) ? '' : plainLines(texts.filter(Boolean).join('\n'));
}

/** Replaces line separators by line feeds, which other programs understand. */
export const plainLines = (text: string): string => text.replaceAll('\u2028', '\n');
