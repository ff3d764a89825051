import type { Node } from '../../core/document/node';
import type { Tool } from '../base/tool';

/** Answers whether it took a double click of the Selection tool; `hit` is the node under the pointer. */
export type DoubleClickHandler = (tool: Tool, target: Node, hit: Node) => boolean | undefined;

/** Asked in order before a double click isolates what it hit. */
export const doubleClickHandlers: DoubleClickHandler[] = [];
