import type { TabStop } from '../../../core/document/text-types';
import { LINE_BREAK } from './characters';
import type { CharMetrics } from './layout-types';

/** The sorted tab stops of a paragraph, and the start of the line relative to their origin. */
export interface TabContext {
  stops: readonly TabStop[];
  origin: number;
}

/** Distance between default tab stops in points. */
const DEFAULT_STEP = 36;

export function sortedTabStops(tabs: readonly TabStop[] | null | undefined): readonly TabStop[] {
  return tabs?.length ? [...tabs].sort((a, b) => a.pos - b.pos) : NO_STOPS;
}
const NO_STOPS: readonly TabStop[] = [];

/** Returns the next default tab stop. */
export const defaultStopAfter = (pos: number): number =>
  (Math.floor(pos / DEFAULT_STEP + 1e-6) + 1) * DEFAULT_STEP;

/** Returns the width of the tab at `index`, and the tab stop that it reaches, if one is set there. */
export function tabAdvance(
  chars: CharMetrics,
  index: number,
  pen: number,
  tabs: TabContext,
  end: number,
): { adv: number; stop: TabStop | null } {
  const from = tabs.origin + pen;
  const stop = tabs.stops.find(s => s.pos > from + 0.01) ?? null;
  if (!stop) return { adv: defaultStopAfter(from) - from, stop };
  const align = stop.align ?? 'left';
  if (align === 'left') return { adv: stop.pos - from, stop };
  const { width, decimal } = followingWidth(chars, index + 1, end, stop.decimal || '.');
  const offset = align === 'center' ? width / 2 : align === 'decimal' ? (decimal ?? width) : width;
  return { adv: Math.max(0, stop.pos - from - offset), stop };
}

/** Measures the text up to the next tab or line end, and the part before the decimal character. */
function followingWidth(chars: CharMetrics, start: number, end: number, point: string) {
  const { text, adv, kern, manual } = chars;
  let width = 0;
  let decimal: number | null = null;
  for (let i = start; i < end && text[i] !== '\t' && text[i] !== '\n' && text[i] !== LINE_BREAK; i++) {
    if (i > start) width += kern[i] + manual[i];
    if (decimal === null && text[i] === point) decimal = width;
    width += adv[i];
  }
  return { width, decimal };
}
