/*
 * Holds the choices for the transparency grid and completes a document's stored settings with
 * defaults, so that callers get a value for each field.
 */
import type { RootRecord } from '../../core/document/node';
import type { TransparencyGridSettings } from '../../core/render/document-grid';

declare module '../../core/render/document-grid' {
  interface TransparencyGridSettings {
    /** The last chosen pair of colors. */
    preset?: string;
  }
}

/**
 * The colors repeat the `medium` pair of `GRID_COLORS`, so change both together.
 */
const DEFAULT_TRANSPARENCY_GRID: Readonly<Required<TransparencyGridSettings>> = {
  size: 8,
  preset: 'medium',
  color1: '#ffffff',
  color2: '#d9d9d9',
  simulatePaper: false,
};

export const GRID_SIZES = [
  { value: 4, label: 'Small' },
  { value: 8, label: 'Medium' },
  { value: 16, label: 'Large' },
] as const;

export const GRID_COLORS = [
  { value: 'light', label: 'Light', colors: ['#ffffff', '#e6e6e6'] },
  { value: 'medium', label: 'Medium', colors: ['#ffffff', '#d9d9d9'] },
  { value: 'dark', label: 'Dark', colors: ['#999999', '#666666'] },
  { value: 'custom', label: 'Custom', colors: null },
] as const;

export function transparencyGridOf(
  root: Pick<RootRecord, 'transparencyGrid'>,
): Required<TransparencyGridSettings> {
  // Stored values come last and win. A document without settings spreads `undefined`, which adds
  // nothing.
  return { ...DEFAULT_TRANSPARENCY_GRID, ...root.transparencyGrid };
}
