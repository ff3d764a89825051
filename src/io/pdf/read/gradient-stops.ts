import { clamp } from '../../../base/numbers';
import type { GradientStop } from '../../../core/document/paint-types';
import type { PdfColorSpace } from '../../../engines/pdf/objects/color-spaces';
import type { PdfFunction } from '../../../engines/pdf/objects/functions';
import { dictOf, type PdfResolver, type PdfValue } from '../../../engines/pdf/objects/values';
import type { FileColors } from './file-colors';

/** How many colors are sampled if the function doesn't tell where its colors turn. */
const PLACES = 25;
/** How far a color channel (0 to 1) may deviate from a straight line. */
const TOLERANCE = 1.5 / 255;

export interface ShadingColors {
  space: PdfColorSpace;
  /** Null if the position itself is the color component. */
  compute: PdfFunction | null;
  /** The PDF value that `compute` was parsed from. */
  source: PdfValue | undefined;
  domain: readonly [number, number];
}

/** Returns gradient stops for the colors of a shading. Omits stops where colors run in a straight line. */
export function functionStops(
  { space, compute, source, domain: [start, end] }: ShadingColors,
  doc: PdfResolver | null,
  colors: FileColors,
  opacity: number,
): GradientStop[] {
  const span = end - start || 1;
  const componentsAt = (t: number) => compute?.([t]) ?? [t];
  const bounds = boundsOf(source, doc);
  // Colors may jump at a bound.
  const places = bounds
    ? [start, ...bounds.flatMap(at => [at - 1e-7 * span, at + 1e-7 * span]), end]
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

/** Returns the positions between which colors run linearly; null if they may not. */
function boundsOf(source: PdfValue | undefined, doc: PdfResolver | null): number[] | null {
  const dict = dictOf(doc?.fetch(source) ?? source);
  const type = dict?.num('FunctionType', -1);
  if (source === undefined || (type === 2 && dict!.num('N', 1) === 1)) return [];
  if (type !== 3) return null;
  const parts = dict!.array('Functions') ?? [];
  const [first = 0, last = 1] = dict!.numbers('Domain') ?? [];
  const ends = [first, ...(dict!.numbers('Bounds') ?? []), last];
  const encode = dict!.numbers('Encode') ?? [];
  const all = [...ends.slice(1, -1)];
  for (const [i, part] of parts.entries()) {
    const inner = boundsOf(part, doc);
    if (!inner) return null;
    const [from = 0, to = 1] = encode.slice(2 * i);
    for (const at of inner) all.push(ends[i] + ((at - from) / (to - from || 1)) * (ends[i + 1] - ends[i]));
  }
  return [...new Set(all)].sort((a, b) => a - b);
}
