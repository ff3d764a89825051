import type { Node } from '../../core/document/node';
import type { ToolEvent } from '../../core/editor/tool-event';

/** A double click of the Selection tool on an object. */
export interface DoubleClick {
  /** The object that a click would select. */
  target: Node;
  /** The node under the pointer, which can be deep inside the target. */
  hit: Node;
  event: ToolEvent;
}

/**
 * Called in this order, before a double click isolates the object. The first one that returns true handles
 * it.
 */
export const doubleClickHandlers: ((click: DoubleClick) => boolean | undefined)[] = [];
