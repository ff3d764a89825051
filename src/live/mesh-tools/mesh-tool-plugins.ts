import type { ToolEvent } from '../../core/editor/tool-event';
import type { Gesture } from '../../editing/gestures/gesture';
import type { Tool } from '../../editing/gestures/tool';

/** Lets the Mesh tool edit the grids of another feature. */
export interface MeshToolPlugin {
  /** Returns a cursor if the pointer is over one of the grids. */
  hover?(tool: Tool, event: ToolEvent): string | null | undefined;
  /**
   * Returns a gesture that follows the pointer, true if the press has been handled, or nothing to pass it on.
   */
  pointerDown?(tool: Tool, event: ToolEvent): Gesture | true | null | undefined;
}

/** Called in order before the tool handles meshes and paths. */
export const meshToolPlugins: MeshToolPlugin[] = [];
