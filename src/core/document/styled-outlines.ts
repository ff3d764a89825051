import type { Matrix, Rect, Subpath } from '../geometry/types';
import type { StyleFields } from './node';

/** A subpath with its own style. The values `fill` and `stroke` stand for the node's own fill and stroke. */
export interface PaintedSubpath extends Subpath {
  paint?: Partial<Record<keyof StyleFields, unknown>>;
  /** Set if an effect has moved or copied the outline, so that gradients and patterns move along. */
  moved?: MovedOutline;
}

/** `bounds` are the bounds that the outline had before. */
export interface MovedOutline {
  matrix: Matrix;
  bounds: Rect;
}

/** Outlines that share one style. Effects on whole groups pass them on. */
export interface StyledSubpaths {
  style: Partial<StyleFields>;
  fillRule?: 'nonzero' | 'evenodd';
  subpaths: PaintedSubpath[];
  /** Id of the node that the outlines come from. */
  source: string;
  /** Id of the group's child that contains that node. */
  member?: string;
}

/**
 * Called by functions that multiply outlines, with the number of anchors that they are about to add. Throws
 * if the object would have more anchors than can be drawn.
 */
export type ClaimAnchors = (count: number) => void;
