import type { PixelProcess } from './filter-context';
import { type GalleryStack, runGalleryStack } from './gallery/gallery-stack';
import type { PlacedFilter } from './svg/filter-space';
import { runSvgFilter } from './svg/run-svg-filter';
import { type DeinterlaceOptions, deinterlace, limitToNtsc } from './video-filters';

/** The functions behind the effects on pixels, by their types. What they are told is plain data, so that workers can run them. */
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
