import { clamp } from '../../../base/numbers';
import type { GradientStop } from '../../../core/document/paint-types';
import type { PdfColorSpace } from '../../../engines/pdf/objects/color-spaces';
import type { PdfFunction } from '../../../engines/pdf/objects/functions';
import { dictOf, type PdfResolver, type PdfValue } from '../../../engines/pdf/objects/values';
import type { FileColors } from './file-colors';

/** So many places are looked at where nothing says at which ones a colour turns. */
const PLACES = 25;
/** How much a channel from 0 to 1 may differ from a straight line. */
const TOLERANCE = 1.5 / 255;

export interface ShadingColors {
  space: PdfColorSpace;
  /** Null where the components are the place itself. */
  compute: PdfFunction | null;
  /** What `compute` was made of. */
  source: PdfValue | undefined;
  domain: readonly [number, number];
}

/** The stops between which the colours of a shading run as straight as the eye can tell. */
export function functionStops(
  { space, compute, source, domain: [start, end] }: ShadingColors,
  doc: PdfResolver | null,
  colors: FileColors,
  opacity: number,
): GradientStop[] {
  const span = end - start || 1;
  const componentsAt = (t: number) => compute?.([t]) ?? [t];
  const bounds = boundsOf(source, doc);
  // At a bound two colours may meet, and functions answer the one behind it.
  const places = bounds
    ? [start, ...bounds.flatMap(at => [at - 1e-7 * span, at]), end]
    : Array.from({ length: PLACES }, (_, i) => start + (span * i) / (PLACES - 1));
  const all = places.map(t => ({
    t,
    offset: clamp(Math.round(((t - start) / span) * 1e6) / 1e6, 0, 1),
    rgb: space.toRGB(componentsAt(t)),
  }));
  const kept = [all[0]];
  for (let i = 1; i < all.length; i++) {
    const [last, here, next] = [kept[kept.length - 1], all[i], all[i + 1]];
    const share = next && (here.offset - last.offset) / (next.offset - last.offset || 1);
    const isStraight =
      next &&
      here.rgb.every((value, k) => {
        const straight = last.rgb[k] + (next.rgb[k] - last.rgb[k]) * share;
        return Math.abs(value - straight) <= TOLERANCE;
      });
    if (!isStraight) kept.push(here);
  }
  return kept.map(({ t, offset }) => colors.colored({ offset, opacity }, space, componentsAt(t)));
}

/** Between which places colours run evenly from one end to the other; null where they may not. */
function boundsOf(source: PdfValue | undefined, doc: PdfResolver | null): number[] | null {
  const dict = dictOf(doc?.fetch(source) ?? source);
  const isEven = (value: PdfValue | undefined) => {
    const inner = dictOf(doc?.fetch(value) ?? value);
    return inner?.num('FunctionType', -1) === 2 && inner.num('N', 1) === 1;
  };
  if (source === undefined || isEven(source)) return [];
  if (dict?.num('FunctionType', -1) !== 3 || !dict.array('Functions')?.every(isEven)) return null;
  return [...new Set(dict.numbers('Bounds') ?? [])];
}
