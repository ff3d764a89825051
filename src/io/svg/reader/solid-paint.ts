import type { SolidPaint } from '../../../core/document/paint-types';

/** Returns a solid paint; null if it is invisible. */
export function solidPaint(color: string, alpha = 1): SolidPaint | null {
  if (!(alpha > 0)) return null;
  return alpha < 1
    ? { type: 'solid', color, opacity: Math.round(alpha * 1000) / 1000 }
    : { type: 'solid', color };
}
