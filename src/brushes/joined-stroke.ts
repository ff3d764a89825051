/*
 * Works out the stroke settings of a line joined from several pieces. Each piece first gets its
 * place on the whole line as a fraction of the total length; its samples and width points are then
 * turned round if needed and squeezed into that range. This happens once for the node's own stroke
 * and once for each appearance item. The result is a patch, and the paths themselves are not
 * changed.
 */
import type { AppearanceItem, NodePatch, PathNode } from '../core/document/node';
import { subpathLength } from '../core/geometry/curves';
import type { JoinedPiece } from '../editing/operations/join-paths';
import type { StrokeSamples } from '../engines/brushes/brush';
import { reverseSamples } from '../engines/brushes/stroke-samples';
import {
  flipProfileAcross,
  flipProfileAlong,
  isUniformProfile,
  normalizeWidthProfile,
  type WidthProfile,
} from '../engines/brushes/width-profile';

type ChangingStroke = Pick<AppearanceItem, 'brush' | 'brushPressure' | 'widthProfile'>;

/** A stroke and its position on the joined line. `from` and `share` are fractions of the total length. */
interface Part {
  stroke: ChangingStroke;
  reversed: boolean;
  from: number;
  share: number;
}

/** Keeps the pressure, speed and width of each part when lines are joined. */
export function joinedStroke(into: PathNode, pieces: readonly JoinedPiece[]): NodePatch {
  const places = placesOf(pieces);
  // Appearance items are matched by index. A piece without an item at that index counts as a
  // stroke without settings, but still takes up its share of the line.
  const partsOf = (strokeOf: (path: PathNode) => ChangingStroke | undefined) =>
    pieces.map(({ path, reversed }, i) => ({ stroke: strokeOf(path) ?? {}, reversed, ...places[i] }));
  const { appearance } = into;
  return {
    ...joined(
      into,
      partsOf(path => path),
    ),
    ...(appearance && {
      appearance: appearance.map((item, i) => ({
        ...item,
        ...joined(
          item,
          partsOf(path => path.appearance?.[i]),
        ),
      })),
    }),
  };
}

/** Returns the position of each piece on the joined line, including the gaps between them. */
function placesOf(pieces: readonly JoinedPiece[]): Pick<Part, 'from' | 'share'>[] {
  // The pieces must come in the order in which they follow each other, because each gap is
  // measured from the end of the piece before.
  let end: { x: number; y: number } | null = null;
  let length = 0;
  const stretches = pieces.map(({ path: { anchors }, reversed }) => {
    const [first, last] = reversed ? [anchors.at(-1)!, anchors[0]] : [anchors[0], anchors.at(-1)!];
    if (end) length += Math.hypot(first.x - end.x, first.y - end.y);
    end = last;
    const from = length;
    length += subpathLength(anchors, false);
    return [from, length];
  });
  // If all points coincide the length is 0; dividing by 1 then gives 0 instead of NaN.
  const whole = length || 1;
  return stretches.map(([from, to]) => ({ from: from / whole, share: (to - from) / whole }));
}

function joined({ brush }: ChangingStroke, parts: readonly Part[]): ChangingStroke {
  // Answers undefined if no part has samples, so the patch leaves that setting out. As soon as one
  // part has some, the others are filled in with the default.
  const samples = (samplesOf: (stroke: ChangingStroke) => StrokeSamples | undefined) =>
    parts.some(({ stroke }) => samplesOf(stroke)) ? joinedSamples(parts, samplesOf) : undefined;
  const brushPressure = samples(stroke => stroke.brushPressure);
  // Speed is stored in the brush reference, so it is kept only if the target stroke has a brush.
  // That brush's other settings stay.
  const velocity = brush && samples(stroke => stroke.brush?.velocity);
  const isWidened = parts.some(({ stroke }) => !isUniformProfile(stroke.widthProfile));
  return {
    ...(brushPressure && { brushPressure }),
    ...(velocity && { brush: { ...brush, velocity } }),
    ...(isWidened && { widthProfile: parts.flatMap(widthsOf) }),
  };
}

/** The default for strokes without samples. */
const STEADY: StrokeSamples = [
  [0, 0.5],
  [1, 0.5],
];

function joinedSamples(
  parts: readonly Part[],
  samplesOf: (stroke: ChangingStroke) => StrokeSamples | undefined,
): StrokeSamples {
  return parts.flatMap(({ stroke, reversed, from, share }) => {
    const own = samplesOf(stroke) ?? STEADY;
    // A sample at 1 in a part with `from` 0.5 and `share` 0.5 lands at 0.5 + 1 * 0.5 = 1.
    return (reversed ? reverseSamples(own) : own).map(
      ([place, value]) => [from + place * share, value] as const,
    );
  });
}

function widthsOf({ stroke: { widthProfile }, reversed, from, share }: Part): WidthProfile {
  // Running a line backwards also swaps its left and right, so both flips are needed: { t: 0, l:
  // 0, r: 0.5 } becomes { t: 1, l: 0.5, r: 0 }.
  const own = reversed
    ? flipProfileAcross(flipProfileAlong(widthProfile))
    : normalizeWidthProfile(widthProfile);
  return own.map(point => ({ ...point, t: from + point.t * share }));
}
