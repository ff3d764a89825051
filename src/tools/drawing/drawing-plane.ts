import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import type { Tool } from '../../editing/gestures/tool';

/** A plane in space that shapes are drawn on, such as one of a perspective grid. */
export interface DrawingPlane {
  /** The place on the plane that a document point shows, or null where the plane isn't seen. */
  toPlane(x: number, y: number): Point | null;
  /** Inserts a node drawn in the plane's coordinates into a container of its own, and answers what to select. */
  insert(doc: Document, node: Node, layerId: string, descendants: readonly Node[]): string;
}

/** Asked in order for the plane to draw on. */
export const shapeDrawHooks = new Set<(editor: Editor, tool: Tool) => DrawingPlane | null | undefined>();

/** The plane that shapes are drawn on now, or null for the document itself. */
export function shapeDrawPlane(editor: Editor, tool: Tool): DrawingPlane | null {
  for (const hook of shapeDrawHooks) {
    const plane = hook(editor, tool);
    if (plane) return plane;
  }
  return null;
}
