import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import type { Tool } from '../../editing/gestures/tool';

/** A plane in space for drawing shapes, such as a plane of the perspective grid. */
export interface DrawingPlane {
  /** Converts a document point to the plane. Returns null if the plane isn't visible there. */
  toPlane(x: number, y: number): Point | null;
  /** Inserts a node with plane coordinates, inside its own container. Returns the id to select. */
  insert(doc: Document, node: Node, layerId: string, descendants: readonly Node[]): string;
}

/** Return the plane to draw on. The first result counts. */
export const shapeDrawHooks = new Set<(editor: Editor, tool: Tool) => DrawingPlane | null | undefined>();

/** Returns the plane to draw on, or null for the document itself. */
export function shapeDrawPlane(editor: Editor, tool: Tool): DrawingPlane | null {
  for (const hook of shapeDrawHooks) {
    const plane = hook(editor, tool);
    if (plane) return plane;
  }
  return null;
}
