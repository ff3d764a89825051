/*
 * Estimates how far the paint of a brush can get from its path, with one formula for each brush
 * type. Settings that vary are taken at their extremes, and the result is scaled by the stroke
 * width and the widest place of the width profile. Missing art counts as no reach.
 */
import { subpathLength } from '../../core/geometry/curves';
import type { Subpath } from '../../core/geometry/types';
import { bristleShape } from './bristle-stroke';
import type { BrushArt, ResolvedBrush } from './brush';
import { artLength, orientedBrushArt } from './brush-art';
import { asBrushArt } from './brush-types';
import { evalRange, evalVariation, type StrokeInput } from './brush-values';
import { type StrokeAttributes, strokeWeight } from './stroke-attributes';
import { widthProfileMaxFactor } from './width-profile';

/** Returns an upper limit for the distance that a brush paints from its path, in points. */
export function brushReach(
  brush: ResolvedBrush,
  attributes: StrokeAttributes,
  subpaths: readonly Subpath[],
): number {
  // A stroke width of 0 or none counts as 1 here, as in strokeWeight.
  const factor = strokeWeight(attributes) * widthProfileMaxFactor(attributes.widthProfile);
  switch (brush.type) {
    case 'calligraphic':
      return (mostOf(evalVariation, brush.size) / 2) * factor;
    case 'bristle':
      // Assumes maximum pressure, deviation and thickness of the bristles.
      return Math.max(0.1, brush.size) * bristleShape(brush).fan * 1.6 * factor + 1;
    case 'scatter': {
      const art = asBrushArt(brush.art);
      // With a diagonal of 50, a scatter of at most 50 and a size of at most 100, this is 50 * 1.5
      // * 1 = 75 before the factor.
      return art
        ? diagonalOf(art) *
            (1 + mostOf(evalRange, brush.scatter) / 100) *
            (mostOf(evalRange, brush.size) / 100) *
            factor
        : 0;
    }
    case 'art': {
      const given = asBrushArt(brush.art);
      if (!given) return 0;
      const art = orientedBrushArt(given, brush.direction);
      const lengths = subpaths.map(({ anchors, closed }) => subpathLength(anchors, closed));
      // The longest path decides, since proportional art grows with the length of its path.
      const proportion = brush.scaling === 'proportional' ? Math.max(...lengths) / artLength(art) : 1;
      return art.bounds.h * proportion * (mostOf(evalVariation, brush.width) / 100) * factor;
    }
    case 'pattern': {
      const { side, outer, inner, start, end } = brush.tiles;
      // The 0 and the diagonals of 0 for missing tiles keep the maximum finite.
      const largest = Math.max(
        0,
        ...[side, outer, inner, start, end].map(tile => diagonalOf(asBrushArt(tile))),
      );
      return largest * Math.max(0.01, mostOf(evalVariation, brush.scale) / 100) * factor;
    }
  }
}

/**
 * The diagonal holds for any rotation of the art, as no two points of its bounds are farther
 * apart.
 */
function diagonalOf(art: BrushArt | null): number {
  return art ? Math.hypot(art.bounds.w, art.bounds.h) : 0;
}

/**
 * All inputs are at 0 together or at 1 together. The limit relies on settings having their
 * extremes there, not in between.
 */
const EXTREMES: readonly StrokeInput[] = [0, 1].map(u => ({ random: u, pressure: u, velocity: u }));

/** Returns the largest distance of a setting from zero. */
function mostOf<S>(evaluate: (setting: S, input: StrokeInput) => number, setting: S): number {
  // Values of -80 and 20 give 80, because the sign only tells the direction.
  return Math.max(...EXTREMES.map(input => Math.abs(evaluate(setting, input))));
}
