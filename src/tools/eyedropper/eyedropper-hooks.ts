import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';

/** A feature that stores paint elsewhere than on the nodes. */
export interface EyedropperHook {
  /** Returns additional fields for the sampled style. */
  sample?(editor: Editor, node: Node, event: ToolEvent): StylePatch | null | undefined;
  /** Applies the sampled style to the selection. Returns true if it did. */
  apply?(editor: Editor, style: StylePatch, node: Node): boolean | undefined;
  /** Applies the current style to the object under the pointer. Returns true if it did. */
  give?(editor: Editor, style: StylePatch, node: Node, event: ToolEvent): boolean | undefined;
}

export const eyedropperHooks: EyedropperHook[] = [];
