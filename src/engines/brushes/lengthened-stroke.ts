import type { NodePatch, PathNode } from '../../core/document/node';
import type { Point } from '../../core/geometry/types';
import type { StrokeSamples } from './brush';
import { joinSamples, penPressure, reverseSamples, strokeVelocity } from './stroke-samples';
import { flipProfileAcross, flipProfileAlong } from './width-profile';

/** The line with which a path was extended by hand. */
export interface AddedLine {
  points: readonly (Point & { pressure: number; time: number })[];
  zoom: number;
  /** The old path's share of the new length. */
  share: number;
  /** Whether the direction of the path was reversed. */
  reversed: boolean;
}

/**
 * Returns the fields that preserve the look of an extended path. Pressure and speed continue with those of
 * the new line, and widths keep their positions at the ends.
 */
export function lengthenedStroke(path: PathNode, { points, zoom, share, reversed }: AddedLine): NodePatch {
  const { brush, brushPressure, widthProfile } = path;
  const patch: NodePatch = {};
  const lengthened = (old: StrokeSamples, added: StrokeSamples = [[0, 0.5]]) =>
    joinSamples(reversed ? reverseSamples(old) : old, added, share);
  if (widthProfile && reversed) patch.widthProfile = flipProfileAcross(flipProfileAlong(widthProfile));
  if (brushPressure) patch.brushPressure = lengthened(brushPressure, penPressure(points));
  if (brush?.velocity)
    patch.brush = { ...brush, velocity: lengthened(brush.velocity, strokeVelocity(points, zoom)) };
  return patch;
}
