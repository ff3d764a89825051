import type { GradientPaint, GradientStop, Paint } from '../../../core/document/paint-types';
import type { Matrix } from '../../../core/geometry/types';
import { linearGradient, radialGradient } from '../../../engines/paint/placed-gradients';
import {
  type ColorDocument,
  componentsToHex,
  parseColorSpace,
} from '../../../engines/pdf/objects/color-spaces';
import { parsePdfFunction } from '../../../engines/pdf/objects/functions';
import { dictOf, type PdfDict, PdfStream, type PdfValue } from '../../../engines/pdf/objects/values';
import { FileColors } from './file-colors';
import { functionStops } from './gradient-stops';
import { meshAverageColor } from './mesh-stream';

export const SIMPLIFIED_SHADINGS = 'Some mesh and function-based shadings were simplified to solid colors.';

export interface ShadingOptions {
  /** Records the inks of the colors. */
  colors?: FileColors;
  /**
   * Whether the background color fills areas that the shading leaves empty. True for patterns, but not for
   * the `sh` operator.
   */
  hasBackground?: boolean;
}

/**
 * Converts a shading to a gradient. `matrix` maps its space to document points. A shading that isn't a
 * gradient becomes a solid color and calls `warn`. Returns null if the value isn't a shading.
 */
export function shadingToGradient(
  doc: ColorDocument | null,
  shading: PdfValue | undefined,
  matrix: Matrix,
  alpha = 1,
  warn: (text: string) => void = () => {},
  { colors = new FileColors(), hasBackground = false }: ShadingOptions = {},
): Paint | null {
  const dict = dictOf(doc?.fetch(shading) ?? shading);
  if (!dict) return null;
  const type = dict.num('ShadingType');
  const space = parseColorSpace(doc, dict.get('ColorSpace', 'CS'));
  const source = dict.get('Function');
  const compute = parsePdfFunction(doc, source);
  const [start, end] = dict.numbers('Domain', 2) ?? [0, 1];
  if ((type === 2 || type === 3) && (compute || (source === undefined && space.n === 1))) {
    const stops = functionStops({ space, compute, source, domain: [start, end] }, doc, colors, alpha);
    const background = hasBackground ? dict.numbers('Background', 1) : null;
    const beyond = (stop: GradientStop): GradientStop =>
      background
        ? colors.colored({ offset: stop.offset, opacity: alpha }, space, background)
        : colors.alike(stop, { opacity: 0 });
    const paint = type === 2 ? axial(dict, matrix, stops, beyond) : radial(dict, matrix, stops, beyond);
    if (paint) return paint;
    return colors.colored({ type: 'solid' as const }, space, compute?.([end]) ?? [end]);
  }

  warn(SIMPLIFIED_SHADINGS);
  const stream = doc?.fetch(shading) ?? shading;
  let color = '#808080';
  try {
    if (compute) color = componentsToHex(space.toRGB(compute([(start + end) / 2, (start + end) / 2])));
    else if (stream instanceof PdfStream && type >= 4) color = meshAverageColor(doc, stream, space);
  } catch {
    // Keep the gray, which shows that something was here.
  }
  return { type: 'solid', color, ...(alpha < 1 && { opacity: alpha }) };
}

type Beyond = (stop: GradientStop) => GradientStop;

/** Adds stops that end the gradient on sides where the shading doesn't extend. */
function ended(
  dict: PdfDict,
  stops: readonly GradientStop[],
  beyond: Beyond,
  isReversed = false,
): GradientStop[] {
  const extend = dict.array('Extend') ?? [];
  const [before, after] = [0, 1].map(i => extend[isReversed ? 1 - i : i] === true);
  return [
    ...(before ? [] : [beyond(stops[0])]),
    ...stops,
    ...(after ? [] : [beyond(stops[stops.length - 1])]),
  ];
}

function axial(dict: PdfDict, matrix: Matrix, stops: GradientStop[], beyond: Beyond): GradientPaint | null {
  const [x0, y0, x1, y1] = dict.numbers('Coords', 4) ?? [0, 0, 0, 0];
  return linearGradient(matrix, { x: x0, y: y0 }, { x: x1, y: y1 }, ended(dict, stops, beyond));
}

function radial(dict: PdfDict, matrix: Matrix, stops: GradientStop[], beyond: Beyond): GradientPaint | null {
  const [x0, y0, r0, x1, y1, r1] = dict.numbers('Coords', 6) ?? [0, 0, 0, 0, 0, 0];
  const [first, second] = [
    { x: x0, y: y0, r: r0 },
    { x: x1, y: y1, r: r1 },
  ];
  // If neither circle contains the other, they are the ends of a cone.
  const isCone = Math.hypot(x1 - x0, y1 - y0) > 1.01 * Math.abs(r1 - r0);
  if (r0 <= r1) {
    // A focus without a radius has no inside that could stay empty.
    const shown = ended(dict, stops, beyond).slice(r0 > 0 || dict.array('Extend')?.[0] === true ? 0 : 1);
    return radialGradient(matrix, { ...second, focus: first }, shown, isCone);
  }
  // Gradients in this program run outward.
  for (const stop of stops) stop.offset = 1 - stop.offset;
  const turned = stops.toReversed();
  const shown = ended(dict, turned, beyond, true).slice(r1 > 0 || dict.array('Extend')?.[1] === true ? 0 : 1);
  return radialGradient(matrix, { ...first, focus: second }, shown, isCone);
}
