import type { NodePatch, PathNode } from '../../core/document/node';
import type { Point } from '../../core/geometry/types';
import type { StrokeSamples } from './brush';
import { joinSamples, penPressure, reverseSamples, strokeVelocity } from './stroke-samples';
import { flipProfileAcross, flipProfileAlong } from './width-profile';

/** How a path was led on by hand. */
export interface AddedLine {
  points: readonly (Point & { pressure: number; time: number })[];
  zoom: number;
  /** The part of the new length that the old path has. */
  share: number;
  /** The path runs the other way now. */
  reversed: boolean;
}

/**
 * What keeps a path looking as it did once it was led on: pressure and speed go on with those of the new line, and the
 * widths stay at their ends.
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
