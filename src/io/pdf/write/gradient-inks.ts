import { getOrMake } from '../../../base/get-or-make';
import type { GradientPaint, GradientStop } from '../../../core/document/paint-types';
import { midpointCurve, sortedStops } from '../../../engines/paint/gradient';
import { spotCoverage } from '../../../engines/paint/spot-coverage';
import { formatPdfNumber as f, pdfName } from '../../../engines/pdf/objects/pdf-syntax';
import type { PdfFilePainter } from './pdf-file-painter';
import type { PdfSpotInk } from './pdf-writer-options';

/** A gradient as amounts of inks, interpolated linearly between stops. */
export interface InkGradient {
  space: string;
  stops: { offset: number; amounts: readonly number[] }[];
}

/** The process inks, by the names that presses and color spaces use. */
export const PROCESS = ['Cyan', 'Magenta', 'Yellow', 'Black'];
/** How many steps approximate a midpoint that isn't halfway. */
const SAMPLES = 12;

/**
 * Returns a gradient for the plates of its spot inks; null if it has none or the file can't express it. An
 * overprinting gradient includes only the inks that it uses, since it would knock out all others.
 */
export function inkGradient(
  painter: PdfFilePainter,
  { stops }: GradientPaint,
  isOver = false,
): InkGradient | null {
  const { colors, options } = painter;
  const inkOf = ({ swatchId }: GradientStop) => (swatchId && options.spots?.get(swatchId)) || null;
  const inks = colors.shade ? [] : [...new Set(stops.flatMap(stop => inkOf(stop) ?? []))];
  if (!inks.length && !(isOver && colors.isCmyk && !colors.shade)) return null;
  const hasOthers = stops.some(stop => !inkOf(stop) && !isPaper(stop));
  if (hasOthers && !colors.isCmyk) {
    painter.warnings.add(
      'Gradients between spot inks and other colors are written without the inks in RGB files.',
    );
    return null;
  }
  const othersOf = (stop: GradientStop) =>
    inkOf(stop) || isPaper(stop) ? PROCESS.map(() => 0) : colors.colorValues(stop);
  const process = PROCESS.map((_, i) => i).filter(
    i => hasOthers && (!isOver || stops.some(stop => othersOf(stop)[i] > 0)),
  );
  const amountsOf = (stop: GradientStop) => {
    const own = inkOf(stop);
    const others = othersOf(stop);
    const coverage = (ink: PdfSpotInk) => (ink === own ? spotCoverage(stop.color, ink.color, stop.tint) : 0);
    const amounts = [...process.map(i => others[i]), ...inks.map(coverage)];
    return amounts.length ? amounts : [0];
  };
  // White uses no inks. If it overprints, it leaves all inks beneath it.
  if (!process.length && !inks.length && !isOver) return null;
  const space = spaceOfInks(painter, process, inks);
  return { space: `${space} 0 R`, stops: evenStops(sortedStops(stops), amountsOf) };
}

function isPaper({ color, cmyk }: GradientStop): boolean {
  return cmyk ? !(cmyk.c || cmyk.m || cmyk.y || cmyk.k) : color.toLowerCase() === '#ffffff';
}

/** Returns the stops, with more of them where a midpoint isn't halfway. */
function evenStops(
  stops: readonly GradientStop[],
  amountsOf: (stop: GradientStop) => number[],
): InkGradient['stops'] {
  return stops.flatMap((stop, i) => {
    const from = amountsOf(stop);
    const next = stops[i + 1];
    const steps = next && Math.abs((stop.midpoint ?? 0.5) - 0.5) > 1e-6 ? SAMPLES : 1;
    const to = next ? amountsOf(next) : from;
    return Array.from({ length: steps }, (_, k) => {
      const mix = midpointCurve(k / steps, stop.midpoint);
      const offset = stop.offset + ((next?.offset ?? stop.offset) - stop.offset) * (k / steps);
      return { offset, amounts: from.map((amount, at) => amount + (to[at] - amount) * mix) };
    });
  });
}

/**
 * Returns a color space for process inks, given by their indices in `PROCESS`, followed by spot inks. Without
 * any, it has a single component that leaves no ink.
 */
export function spaceOfInks(
  painter: PdfFilePainter,
  process: readonly number[],
  spots: readonly PdfSpotInk[],
): number {
  const { colors } = painter;
  const names = [...process.map(ink => PROCESS[ink]), ...spots.map(({ name }) => name)];
  const alternates = [
    ...process.map(ink => PROCESS.map((_, channel) => (channel === ink ? 1 : 0))),
    ...spots.map(ink => colors.alternateOf(ink)),
  ];
  if (names.length > 1) return mixedSpace(painter, names, alternates);
  return colors.separationSpace(names[0] ?? 'None', alternates[0] ?? PROCESS.map(() => 0));
}

/** Returns a color space for several inks. `alternates` has the color that replaces each full ink. */
function mixedSpace(
  painter: PdfFilePainter,
  names: readonly string[],
  alternates: readonly (readonly number[])[],
): number {
  const { colors, w } = painter;
  const count = names.length;
  const channels = alternates[0].map((_, channel) => {
    // Process inks add up. In RGB, each ink lets through a share of the light.
    const parts = alternates.map((alternate, i) => {
      const amount = `${channel + count - i} index`;
      return colors.isCmyk
        ? `${amount} ${f(alternate[channel])} mul add`
        : `${amount} ${f(1 - alternate[channel])} mul 1 exch sub mul`;
    });
    return `${colors.isCmyk ? 0 : 1} ${parts.join(' ')}${colors.isCmyk ? ' dup 1 gt { pop 1 } if' : ''}`;
  });
  const rest = `${count + channels.length} ${channels.length} roll ${'pop '.repeat(count)}`;
  const code = `{ ${channels.join('\n')}\n${rest}}`;
  const key = `${names.join('|')}|${code}`;
  const known = getOrMake(spaces, painter, () => new Map());
  let space = known.get(key);
  if (space === undefined) {
    const range = (length: number) => `[${'0 1 '.repeat(length).trim()}]`;
    const look = w.addStream(
      `/FunctionType 4 /Domain ${range(count)} /Range ${range(channels.length)}`,
      code,
    );
    const list = names.map(name => pdfName(name, 'Spot')).join(' ');
    known.set(key, (space = w.add(`[/DeviceN [${list}] ${colors.spaceRef} ${look} 0 R]`)));
  }
  return space;
}

const spaces = new WeakMap<PdfFilePainter, Map<string, number>>();
