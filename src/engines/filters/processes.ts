import type { PixelProcess } from './filter-context';
import { type GalleryStack, runGalleryStack } from './gallery/gallery-stack';
import type { PlacedFilter } from './svg/filter-space';
import { runSvgFilter } from './svg/run-svg-filter';
import { type DeinterlaceOptions, deinterlace, limitToNtsc } from './video-filters';

/**
 * The functions of all pixel effects, by type. Their options are plain data, so that they can run in workers.
 */
export interface PixelProcesses {
  ntscColors: PixelProcess<object>;
  deinterlace: PixelProcess<DeinterlaceOptions>;
  gallery: PixelProcess<GalleryStack>;
  svgFilter: PixelProcess<PlacedFilter>;
}

export const PIXEL_PROCESSES: PixelProcesses = {
  ntscColors: limitToNtsc,
  deinterlace,
  gallery: runGalleryStack,
  svgFilter: runSvgFilter,
};
