import { artworkModule, now } from '../../base/artwork-modules';
import {
  DEFAULT_RASTER_OPTIONS,
  MOST_PADDING,
  PPI_RANGE,
  RASTER_COLOR_MODELS,
  type RasterOptions,
} from '../../engines/filters/raster-options';
import { registerPixelEffect } from '../pixel-effect';

/** Shows an object as a picture of some resolution would show it. Importing this module registers it. */

export interface RasterizeEffect extends RasterOptions {
  /** The settings are those of the document, which go with it. */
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
  // The pixels at the edges are whole ones.
  outset: ({ background, padding, resolution }) => 72 / resolution + (background === 'white' ? padding : 0),
});
