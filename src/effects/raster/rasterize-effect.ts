import { artworkModule, now } from '../../base/artwork-modules';
import {
  DEFAULT_RASTER_OPTIONS,
  MOST_PADDING,
  PPI_RANGE,
  RASTER_COLOR_MODELS,
  type RasterOptions,
} from '../../engines/filters/raster-options';
import { registerPixelEffect } from '../pixel-effect';

/**
 * Renders an object at a given resolution without changing it. Importing this module registers the effect.
 */

export interface RasterizeEffect extends RasterOptions {
  /** Whether the effect uses the document's settings and follows their changes. */
  useDocument: boolean;
}

const drawing = artworkModule(() => import('./draw-rasterize-effect'));

registerPixelEffect<RasterizeEffect>('rasterize', {
  label: 'Rasterize',
  command: 'effect.rasterize',
  defaults: { useDocument: true, ...DEFAULT_RASTER_OPTIONS },
  ranges: { resolution: PPI_RANGE, padding: [0, MOST_PADDING] },
  enums: {
    background: ['transparent', 'white'],
    colorModel: RASTER_COLOR_MODELS.map(({ value }) => value),
  },
  lengths: ['padding'],
  describe: ({ colorModel, resolution }) => {
    const model = RASTER_COLOR_MODELS.find(({ value }) => value === colorModel && value !== 'rgb');
    return `Rasterize (${model ? `${model.label.split(' ')[0]}, ` : ''}${resolution} ppi)`;
  },
  draw: (...layer) => now(drawing)?.drawRasterizeEffect(...layer),
  // Edge pixels are complete, so they can extend beyond the object.
  outset: ({ background, padding, resolution }) => 72 / resolution + (background === 'white' ? padding : 0),
});
