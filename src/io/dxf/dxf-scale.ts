import { declarePreferences } from '../../core/document/preferences';
import { evaluateExpression } from '../../core/document/units';
import { MAX_SIDE } from '../../files/format/check-root';
import type { DxfDrawing } from './read/parse-dxf';
import { DXF_INSUNITS, DXF_UNITS, dxfUnit } from './units';

/** What one drawing unit stands for: so many of a unit. */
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

/** A scale as people write it: a factor such as 0.01, or a ratio such as 1:100. NaN for what is no scale. */
export function parseScale(text: string): number {
  const parts = text.split(':').map(part => Number(part) || evaluateExpression(part));
  const scale = parts.length > 2 ? Number.NaN : parts[0] / (parts[1] ?? 1);
  return scale > 0 && Number.isFinite(scale) ? scale : Number.NaN;
}

/** The unit that a file names, if dialogs offer it. */
export function unitOfFile({ units }: DxfDrawing): string | undefined {
  const { pt } = DXF_INSUNITS[units];
  return DXF_UNITS.find(unit => Math.abs(unit.pt - pt) < 1e-9)?.value;
}

/** The size that a drawing says it has, else the one that was chosen last. */
export function scaleOfFile(drawing: DxfDrawing, used: DxfScale): DxfScale {
  const { pt } = DXF_INSUNITS[drawing.units];
  if (!pt) return used;
  const unit = unitOfFile(drawing);
  return unit ? { unit, scale: 1 } : { unit: 'mm', scale: Number((pt / dxfUnit('mm').pt).toPrecision(12)) };
}

/** By how much a drawing has to be smaller to fit a page: 1, 10, 100 and so on. */
export function reductionToFit(size: { w: number; h: number } | null): number {
  const excess = size ? Math.max(size.w, size.h) / MAX_SIDE : 0;
  return excess > 1 ? 10 ** Math.ceil(Math.log10(excess) - 1e-12) : 1;
}
