import type { ClaimAnchors } from '../../core/document/styled-outlines';
import type { Subpath } from '../../core/geometry/types';
import type { Brush, BrushRef, StrokeSamples, StyledItem } from './brush';
import type { StrokeAttributes } from './stroke-attributes';

export interface BrushStrokeOptions {
  /** Decides what is left to chance. */
  seed?: number;
  /** The pressure of the pen. */
  pressure?: StrokeSamples | null;
  /** Nobody is going to edit the pieces: where it looks the same, there may be fewer of them, and plain strokes. */
  drawn?: boolean;
  /** Told how many anchors are about to be made. */
  claim?: ClaimAnchors;
}

/** What a type of brush paints along outlines: always the same for the same stroke. */
export type GenerateStroke<B extends Brush> = (
  subpaths: readonly Subpath[],
  attributes: StrokeAttributes,
  brush: B & Pick<BrushRef, 'velocity'>,
  options: BrushStrokeOptions,
) => StyledItem[];
