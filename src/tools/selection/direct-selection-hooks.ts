import type { Node } from '../../core/document/node';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Rect } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import type { Tool } from '../../editing/gestures/tool';

/** What follows the pointer once a plugin took a press. */
export interface PluginDrag {
  move?(event: ToolEvent): void;
  up?(event: ToolEvent): void;
  cancel?(): void;
  drawOverlay?(...overlay: Parameters<OverlayPainter>): void;
}

/** A feature whose objects have points of their own for the Direct Selection tool. */
export interface DirectSelectionPlugin {
  /** Also wants presses with Alt, which otherwise select through groups. */
  acceptsAlt?: boolean;
  /** Answers a cursor when the pointer is on something of the feature's. */
  hover?(tool: Tool, event: ToolEvent): string | null | undefined;
  pointerDown?(tool: Tool, event: ToolEvent): PluginDrag | null | undefined;
  /** Called after the tool's own marquee; `add` keeps what is selected. */
  marquee?(tool: Tool, rect: Rect, add: boolean): void;
  /** Answers whether it took the double click. */
  doubleClick?(tool: Tool, event: ToolEvent): boolean | undefined;
}

/** Asked in order before the tool looks at anchors and objects. */
export const directSelectionPlugins: DirectSelectionPlugin[] = [];

/** Lets a feature select parts inside objects that have neither children nor anchors; true when it did. */
export const instancePartHook: {
  instance: ((tool: Tool, node: Node, event: ToolEvent) => boolean) | null;
} = { instance: null };
