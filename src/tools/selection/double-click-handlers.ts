import type { Node } from '../../core/document/node';
import type { ToolEvent } from '../../core/editor/tool-event';

/** A double click of the Selection tool on an object. */
export interface DoubleClick {
  /** What a click selects there. */
  target: Node;
  /** The node under the pointer, which may be deep inside the target. */
  hit: Node;
  event: ToolEvent;
}

/** Asked in order before a double click isolates what it hit; the first that answers true has taken it. */
export const doubleClickHandlers: ((click: DoubleClick) => boolean | undefined)[] = [];
