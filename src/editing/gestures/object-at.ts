import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { reachOf } from './gesture';
import { type HitOptions, hitTestDocument } from './hit-test';

interface ObjectAtOptions extends HitOptions {
  /** Maximum distance in screen pixels; fingers reach farther. */
  pixels?: number;
}

/**
 * Returns the topmost object under the pointer that can be edited. Hidden and locked objects and those outside
 * the isolated one don't count. In outline view, only outlines do.
 */
export function objectAt(
  editor: Editor,
  event: ToolEvent,
  { pixels = 3, outline, filter, ...options }: ObjectAtOptions = {},
): Node | null {
  return hitTestDocument(editor.doc, event.x, event.y, hitTolerance(editor, reachOf(event, pixels)), {
    ...options,
    outline: outline || editor.viewOptions.mode === 'outline',
    filter: node => editor.inIsolation(node.id) && (!filter || filter(node)),
  });
}
