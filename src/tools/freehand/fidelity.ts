import type { FormField } from '../../shell/ui/dialog-types';

/**
 * Returns how far a path may deviate from the drawn line, in document points. Ranges from half a screen pixel
 * to ten.
 */
export function fidelityTolerance(fidelity: number, zoom: number): number {
  return (0.5 + (fidelity / 100) * 9.5) / zoom;
}

/** Returns the fidelity slider of freehand tools. */
export function fidelityField(value: number): FormField {
  const label = 'Fidelity (Accurate to Smooth)';
  return { key: 'fidelity', label, type: 'range', min: 0, max: 100, value };
}
