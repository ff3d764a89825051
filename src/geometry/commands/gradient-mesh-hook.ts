import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';

/** Set by the gradient mesh feature, which is on a higher floor and can't be imported here. */
export const gradientMeshHook: {
  /** Replaces a path with a mesh in the same colors and returns it. */
  createMeshFromPath?(doc: Document, id: string, size: { rows: number; cols: number }): Node | null;
} = {};
