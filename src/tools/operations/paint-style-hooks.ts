import type { NodePatch } from '../../core/document/node';
import type { CharAttrs } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';

/** Style fields to change; `char` is for text. A key with null clears the field. */
export type StylePatch = Omit<NodePatch, 'char'> & { char?: Partial<CharAttrs> };

/** Where paint doesn't live on the selected nodes, a feature takes over here and calls the handler that it found. */
export interface PaintStyleHooks {
  /** Answers true when it has applied the patch itself. */
  applyStyle?(editor: Editor, patch: StylePatch, label: string, coalesce?: string | null): boolean;
  /** `undefined` leaves the answer to the selected nodes. */
  commonStyle?(editor: Editor, key: string): unknown;
}

export const paintStyleHooks: PaintStyleHooks = {};
