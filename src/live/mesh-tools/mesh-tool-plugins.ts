import type { ToolEvent } from '../../core/editor/tool-event';
import type { Gesture } from '../../editing/gestures/gesture';
import type { Tool } from '../../editing/gestures/tool';

/** A feature whose own grids the Mesh tool edits as well. */
export interface MeshToolPlugin {
  /** Answers a cursor when the pointer is on one of them. */
  hover?(tool: Tool, event: ToolEvent): string | null | undefined;
  /** Answers what follows the pointer, true for a press that is done, or nothing to leave it to others. */
  pointerDown?(tool: Tool, event: ToolEvent): Gesture | true | null | undefined;
}

/** Asked in order before the tool looks at meshes and paths. */
export const meshToolPlugins: MeshToolPlugin[] = [];
