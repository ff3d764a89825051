import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';

/** A feature that keeps paint elsewhere than on the nodes themselves. */
export interface EyedropperHook {
  /** Answers fields that the sampled style gets beyond those of the node. */
  sample?(editor: Editor, node: Node, event: ToolEvent): StylePatch | null | undefined;
  /** Answers true when it gave the sampled style to the selection itself. */
  apply?(editor: Editor, style: StylePatch, node: Node): boolean | undefined;
  /** Answers true when it gave the current style to what lies under the pointer itself. */
  give?(editor: Editor, style: StylePatch, node: Node, event: ToolEvent): boolean | undefined;
}

export const eyedropperHooks: EyedropperHook[] = [];
