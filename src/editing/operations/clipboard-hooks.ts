import type { Needs } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { Artboard, Subtree } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';

/**
 * What one copy holds. The records are those of the source document; pasting gives them fresh ids, unless they come back
 * from a cut.
 */
export interface ClipboardData extends Needs {
  /** The copied objects from bottom to top, and the pieces of partly selected paths. */
  items: Subtree[];
  /** What the items cover, strokes not counted. */
  bounds: Rect | null;
  /** The active artboard of the source document. */
  artboard: Artboard | null;
  /** The objects were moved here: the first paste is the same ones again for assets and whatever else names them. */
  isCut?: boolean;
  /** When the copy was made, in milliseconds since 1970; by it the program knows its own copy again. */
  stamp: number;
}

/**
 * Lets a feature tell where copies come from, in fields of the data that it declares itself, and fit them to where they are
 * pasted. What copied artwork names goes along by `definitionKinds`.
 */
export interface ClipboardHook {
  /** Adds fields to the data; `rootIds` are the whole objects copied, without the pieces of paths. */
  copy?(doc: Document, rootIds: string[], data: ClipboardData): void;
  /** Runs inside the transaction of a paste; answers the data as it is to be inserted there. */
  paste?(doc: Document, data: ClipboardData): ClipboardData;
  /** Throws where a document can't take what is about to be inserted. */
  check?(doc: Document, items: readonly Subtree[]): void;
  /** Fits what was just pasted to its place. */
  placed?(doc: Document, ids: readonly string[]): void;
  /** Names the layers that pasted items go into, by the roots of these; all others go to the usual place. */
  targetLayers?(doc: Document, data: ClipboardData, items: readonly Subtree[]): ReadonlyMap<string, string>;
}

/** Consulted in order. */
export const clipboardHooks: ClipboardHook[] = [];

/** The program's own clipboard, which outlives any document. */
export const clipboardStore: {
  data: ClipboardData | null;
  /** What was copied from a text since. */
  words: string;
  /** The last copy hasn't reached the system's clipboard: whatever that holds is older. */
  isAhead: boolean;
} = { data: null, words: '', isAhead: false };

/** Stands in what is written to the system's clipboard, followed by the copy's stamp. */
export const CLIPBOARD_MARKER = 'tessary-clip:';

/** Whether nothing newer than the program's own copy was copied anywhere, by the text on the system's clipboard. */
export function isNewestCopy(text: string): boolean {
  const { data, isAhead } = clipboardStore;
  if (!data) return false;
  const words = copiedWords(data);
  const isWords = words !== '' && text.replace(/\r\n?/g, '\n') === words;
  return isAhead || isWords || text.includes(`${CLIPBOARD_MARKER}${data.stamp}`);
}

/** What a copy of nothing but texts says, for programs that take words; else nothing. */
export function copiedWords({ items }: ClipboardData): string {
  const nodes = items.flatMap(item => item.nodes);
  const texts = nodes.map(node => (node.type === 'text' ? node.text : null));
  return texts.includes(null) ? '' : plainLines(texts.filter(Boolean).join('\n'));
}

/** A text with the line breaks that other programs know. */
export const plainLines = (text: string): string => text.replaceAll('\u2028', '\n');
