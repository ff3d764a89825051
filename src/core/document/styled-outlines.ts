import type { Matrix, Rect, Subpath } from '../geometry/types';
import type { StyleFields } from './node';

/** A subpath with a style of its own; `fill` or `stroke` as a value means the node's own fill or stroke. */
export interface PaintedSubpath extends Subpath {
  paint?: Partial<Record<keyof StyleFields, unknown>>;
  /** An effect has moved the outline, or made a copy of it there: gradients and patterns go along. */
  moved?: MovedOutline;
}

/** `bounds` are those from which the outline comes. */
export interface MovedOutline {
  matrix: Matrix;
  bounds: Rect;
}

/** Outlines that share one style, as effects on whole groups pass them on. */
export interface StyledSubpaths {
  style: Partial<StyleFields>;
  fillRule?: 'nonzero' | 'evenodd';
  subpaths: PaintedSubpath[];
  /** The node that the outlines come from. */
  source: string;
  /** The child of the group in which that stands. */
  member?: string;
}

/**
 * Told by whatever multiplies outlines how many anchors it is about to add. It throws when the object would come to more
 * than can be drawn.
 */
export type ClaimAnchors = (count: number) => void;
