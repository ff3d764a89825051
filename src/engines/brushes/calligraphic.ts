import { clamp } from '../../base/numbers';
import { seededRandom } from '../../base/random';
import { cosDegrees, sinDegrees } from '../../core/geometry/matrix';
import type { BrushRef, CalligraphicBrush, StrokeSamples, StyledItem } from './brush';
import { evalVariation, strokeInput } from './brush-values';
import type { BrushStrokeOptions, GenerateStroke } from './generate-stroke';
import { strokeSpines, strokeWeight } from './stroke-attributes';
import { type OffsetFunction, strokeOutline } from './stroke-outline';
import { outlineItem, profileStops } from './variable-width';
import { isUniformProfile, widthProfileAt, widthProfileMaxFactor } from './width-profile';

/** Paints the area covered by an elliptical nib. */
export const calligraphicStroke: GenerateStroke<CalligraphicBrush> = (
  subpaths,
  attributes,
  brush,
  options,
) => {
  const { stroke, widthProfile } = attributes;
  if (!stroke) return [];
  const random = seededRandom(options.seed ?? 1);
  // Random variations are constant along a stroke.
  const [angleDraw, roundnessDraw, sizeDraw] = [random(), random(), random()];
  const weight = strokeWeight(attributes);
  const inputAt = strokeInput(brush, options.pressure);
  const widthsAt = widthProfileAt(widthProfile);
  const sizeAt = (pressure: number) =>
    Math.max(0, evalVariation(brush.size, { random: sizeDraw, pressure, velocity: pressure })) * weight;
  const maxWidth = Math.max(sizeAt(0), sizeAt(1), 0.1) * widthProfileMaxFactor(widthProfile);

  if (options.drawn && isRoundPen(brush, options) && isUniformProfile(widthProfile)) {
    const input = inputAt(0, sizeDraw);
    const strokeWidth = Math.max(0, evalVariation(brush.size, input)) * weight;
    const painted = subpaths.filter(({ anchors }) => anchors.length > 1);
    const look = { fill: null, stroke, strokeWidth, strokeCap: 'round', strokeJoin: 'round' } as const;
    return painted.length ? [{ ...look, subpaths: painted }] : [];
  }

  const polygons = strokeSpines(subpaths).flatMap(({ spine }) => {
    const { length } = spine;
    const offset: OffsetFunction = (side, s, nx, ny) => {
      const place = s / length;
      const half = (Math.max(0, evalVariation(brush.size, inputAt(place, sizeDraw))) * weight) / 2;
      const roundness = clamp(evalVariation(brush.roundness, inputAt(place, roundnessDraw)), 0, 100) / 100;
      const edge = nibEdge(nx, ny, half, roundness, evalVariation(brush.angle, inputAt(place, angleDraw)));
      const factor = widthsAt(place)[side];
      return { x: edge.x * factor, y: edge.y * factor };
    };
    const stops = [
      ...profileStops(widthProfile, length),
      ...sampleStops([options.pressure, brush.velocity], length),
    ];
    stops.sort((a, b) => a - b);
    return strokeOutline(spine, { offset, cap: 'round', join: 'round', maxWidth, stops });
  });
  const item: StyledItem | null = outlineItem(polygons, stroke, maxWidth);
  return item ? [item] : [];
};

/** Whether the nib is round and has a constant size. */
function isRoundPen(
  { roundness, size, velocity }: CalligraphicBrush & Pick<BrushRef, 'velocity'>,
  { pressure }: BrushStrokeOptions,
): boolean {
  const varies =
    (size.mode === 'pressure' && !!pressure?.length) || (size.mode === 'velocity' && !!velocity?.length);
  return roundness.mode === 'fixed' && roundness.value >= 100 && !varies;
}

/**
 * Returns the point of an elliptical nib that is farthest in a direction. The angle is counterclockwise on
 * screen.
 */
function nibEdge(nx: number, ny: number, half: number, roundness: number, angle: number) {
  const [ux, uy] = [cosDegrees(angle), -sinDegrees(angle)];
  const across = Math.max(0.0001, half * roundness);
  const along = half * (nx * ux + ny * uy);
  const beside = across * (ny * ux - nx * uy);
  const reach = Math.sqrt(along * along + beside * beside) || 1;
  const [a, b] = [(half * along) / reach, (across * beside) / reach];
  return { x: a * ux - b * uy, y: a * uy + b * ux };
}

/** Returns the distances along a path at which pressure or speed were recorded. */
function sampleStops(lists: readonly (StrokeSamples | null | undefined)[], length: number): number[] {
  return lists.flatMap(samples => (samples ?? []).map(([place]) => place * length));
}
