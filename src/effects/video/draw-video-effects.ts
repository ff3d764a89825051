/*
 * Pairs each video filter with a key for its renderer.
 */
import { createPixelEffectRenderer } from '../raster/pixel-effect-renderer';
import type { DeinterlaceOptions } from './video-effects';
import { deinterlace, limitToNtsc } from './video-filters';

export const drawNtscColors = createPixelEffectRenderer({ key: () => 'ntsc', process: limitToNtsc });

export const drawDeinterlaced = createPixelEffectRenderer<DeinterlaceOptions>({
  // Contains both options, so different settings get different keys, such as
  // `di:odd:interpolation`.
  key: ({ eliminate, create }) => `di:${eliminate}:${create}`,
  process: deinterlace,
});
