/*
 * Reads the gradient groups of a hatch in file order, so that a color applies to the stop opened
 * before it.
 */
import type { GradientStop, LinearPaint } from '../../../core/document/paint-types';
import { aciColor, trueColor } from '../colors';
import { type DxfRecord, dxfNumber } from '../read/records';

/** Returns the gradient of a hatch; null if it has a single color. */
export function readHatchGradient(record: DxfRecord): LinearPaint | null {
  if (dxfNumber(record, 450) !== 1) return null;
  const { pairs, from, to } = record;
  const stops: GradientStop[] = [];
  for (let at = from; at < to; at++) {
    const [code, stop] = [pairs.codes[at], stops.at(-1)];
    // A stop starts black; where both kinds of color follow it, the later one wins.
    if (code === 463) stops.push({ offset: pairs.number(at), color: '#000000' });
    else if (code === 63 && stop) stop.color = aciColor(pairs.number(at));
    else if (code === 421 && stop) stop.color = trueColor(pairs.number(at));
  }
  // π/2 becomes 90.
  const angle = (dxfNumber(record, 460) * 180) / Math.PI;
  return stops.length > 1 ? { type: 'linear', stops, angle } : null;
}
