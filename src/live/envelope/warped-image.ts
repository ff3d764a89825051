import type { Node, NodeBase } from '../../core/document/node';
import { subpathBounds } from '../../core/geometry/curves';
import type { Anchor, Rect } from '../../core/geometry/types';

declare module '../../core/document/node' {
  interface NodeKinds {
    warpedImage: WarpedImageNode;
  }
}

/** A bent image. There is none in a document: envelopes generate them. */
export interface WarpedImageNode extends NodeBase {
  type: 'warpedImage';
  asset: string;
  /** The size of the image before it was placed. */
  width: number;
  height: number;
  /** Columns and rows of the grid. */
  nu: number;
  nv: number;
  /** Where the points of the grid lie in the document, x and y in turn, row by row from the image's top left. */
  grid: readonly number[];
  /** The bent border, closed. */
  outline: Anchor[];
  preserve: 'clip' | 'transparency';
  antialias: boolean;
}

export function isWarpedImage(node: Node | null | undefined): node is WarpedImageNode {
  return node?.type === 'warpedImage';
}

export function warpedImageBounds({ outline }: WarpedImageNode): Rect | null {
  return subpathBounds(outline, true);
}
