import type { ColorModel } from './color-model';

/** Options for rasterizing artwork. */
export interface RasterOptions {
  colorModel: ColorModel;
  /** Pixels per inch. */
  resolution: number;
  background: 'transparent' | 'white';
  antialias: boolean;
  /** Margin around the artwork in points. */
  padding: number;
}

export const DEFAULT_RASTER_OPTIONS: Readonly<RasterOptions> = Object.freeze({
  colorModel: 'rgb',
  resolution: 72,
  background: 'transparent',
  antialias: true,
  padding: 0,
});

/** Minimum and maximum resolution. */
export const PPI_RANGE = [36, 2400] as const;
export const MOST_PADDING = 10_000;

export const RASTER_COLOR_MODELS: readonly { value: ColorModel; label: string }[] = [
  { value: 'rgb', label: 'RGB' },
  { value: 'grayscale', label: 'Grayscale' },
  { value: 'bitmap', label: 'Bitmap (black and white)' },
];

/** Resolutions in the menu, in pixels per inch. */
export const RASTER_RESOLUTION_PRESETS: readonly { value: number; label: string }[] = [
  { value: 72, label: 'Screen (72 ppi)' },
  { value: 150, label: 'Medium (150 ppi)' },
  { value: 300, label: 'High (300 ppi)' },
];
