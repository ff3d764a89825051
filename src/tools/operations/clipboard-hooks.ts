import type { Document } from '../../core/document/document';
import type { Asset, Subtree } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';

/** What copying keeps: subtrees, where they stood, and the assets that they refer to. Features add fields. */
export interface ClipboardData {
  items: Subtree[];
  bounds: Rect | null;
  artboard: Rect | null;
  assets: Record<string, Asset>;
  time: number;
}

export interface ClipboardHook {
  /** Adds what the copied nodes need beyond themselves. */
  copy?(doc: Document, rootIds: string[], data: ClipboardData): void;
  /** Names the layer that a pasted item goes into; nothing leaves the usual place. */
  targetLayer?(doc: Document, data: ClipboardData, item: Subtree): string | null | undefined;
}

export const clipboardHooks: ClipboardHook[] = [];

/** The program's own clipboard, which outlives any document. */
export const clipboardStore: { data: ClipboardData | null } = { data: null };
