import type { ClaimAnchors } from '../../core/document/styled-outlines';
import type { Subpath } from '../../core/geometry/types';
import type { Brush, BrushRef, StrokeSamples, StyledItem } from './brush';
import type { StrokeAttributes } from './stroke-attributes';

export interface BrushStrokeOptions {
  /** The seed for random variations. */
  seed?: number;
  /** The recorded pen pressure. */
  pressure?: StrokeSamples | null;
  /**
   * Whether the result is only drawn and not edited. It can then consist of fewer pieces and plain strokes.
   */
  drawn?: boolean;
  /** Called with the number of anchors before they are created. */
  claim?: ClaimAnchors;
}

/** Generates the artwork of a brush type along outlines. Deterministic for the same stroke. */
export type GenerateStroke<B extends Brush> = (
  subpaths: readonly Subpath[],
  attributes: StrokeAttributes,
  brush: B & Pick<BrushRef, 'velocity'>,
  options: BrushStrokeOptions,
) => StyledItem[];
