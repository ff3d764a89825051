import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';

/** What the feature for gradient meshes adds, so that a gradient can become one. */
export const gradientMeshHook: {
  /** Puts a mesh in the place of a path, coloured as that is, and answers it. */
  createMeshFromPath?(doc: Document, id: string, size: { rows: number; cols: number }): Node | null;
} = {};
