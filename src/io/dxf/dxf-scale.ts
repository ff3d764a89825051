import { declarePreferences } from '../../core/document/preferences';
import { evaluateExpression } from '../../core/document/units';
import type { DxfDrawing } from './read/parse-dxf';
import { DXF_INSUNITS, DXF_UNITS, dxfUnit } from './units';

/** The size of a drawing unit: `scale` times `unit`. */
export interface DxfScale {
  unit: string;
  scale: number;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    'interop.dxf': DxfScale;
  }
}

declarePreferences({ 'interop.dxf': { unit: 'mm', scale: 1 } });

export function pointsPerUnit({ unit, scale }: DxfScale): number {
  return dxfUnit(unit).pt * scale;
}

/** Parses a scale: a factor such as 0.01, or a ratio such as 1:100. Returns NaN for an invalid one. */
export function parseScale(text: string): number {
  const parts = text.split(':').map(part => Number(part) || evaluateExpression(part));
  const scale = parts.length > 2 ? Number.NaN : parts[0] / (parts[1] ?? 1);
  return scale > 0 && Number.isFinite(scale) ? scale : Number.NaN;
}

/** Returns the unit stated in a file, if dialogs offer it. */
export function unitOfFile({ units }: DxfDrawing): string | undefined {
  const { pt } = DXF_INSUNITS[units];
  return DXF_UNITS.find(unit => Math.abs(unit.pt - pt) < 1e-9)?.value;
}

/** Returns the scale that a drawing states, else the last one chosen. */
export function scaleOfFile(drawing: DxfDrawing, used: DxfScale): DxfScale {
  const { pt } = DXF_INSUNITS[drawing.units];
  if (!pt) return used;
  const unit = unitOfFile(drawing);
  return unit ? { unit, scale: 1 } : { unit: 'mm', scale: Number((pt / dxfUnit('mm').pt).toPrecision(12)) };
}

/** The longest side in points that windows show as a whole at the lowest zoom. */
const MOST_SHOWN = 30_000;

/** Returns the power of ten by which a drawing must be reduced to be seen as a whole. */
export function reductionToShow(size: { w: number; h: number } | null): number {
  const excess = size ? Math.max(size.w, size.h) / MOST_SHOWN : 0;
  return excess > 1 ? 10 ** Math.ceil(Math.log10(excess) - 1e-12) : 1;
}
