import type { Node } from '../../core/document/node';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Rect } from '../../core/geometry/types';
import type { Gesture } from '../../editing/gestures/gesture';
import type { Tool } from '../../editing/gestures/tool';

/** A feature with its own editable points for the Direct Selection tool. */
export interface DirectSelectionPlugin {
  /** If true, the plugin also gets presses with Alt, which otherwise select through groups. */
  acceptsAlt?: boolean;
  /** Returns a cursor if the pointer is over one of the feature's points. */
  hover?(tool: Tool, event: ToolEvent): string | null | undefined;
  /**
   * Returns a gesture that follows the pointer, true if the press has been handled, or nothing to pass it on.
   */
  pointerDown?(tool: Tool, event: ToolEvent): Gesture | true | null | undefined;
  /** Called after the tool's own marquee selection. With `add`, the previous selection is kept. */
  marquee?(tool: Tool, rect: Rect, add: boolean): void;
  /** Returns true if the plugin has handled the double click. */
  doubleClick?(tool: Tool, event: ToolEvent): boolean | undefined;
}

/** Called in this order, before the tool checks anchors and objects. */
export const directSelectionPlugins: DirectSelectionPlugin[] = [];

/** Selects parts inside objects without children or anchors. Returns true if it did. */
export const instancePartHook: {
  instance: ((tool: Tool, node: Node, event: ToolEvent) => boolean) | null;
} = { instance: null };
