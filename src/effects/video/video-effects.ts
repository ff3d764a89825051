import { artworkModule, now } from '../../base/artwork-modules';
import { registerPixelEffect } from '../pixel-effect';

/* The effects that prepare pictures for video. Importing this module registers them. */

export interface DeinterlaceOptions {
  /** Which lines are replaced, counted from the document's origin. */
  eliminate: 'odd' | 'even';
  create: 'duplication' | 'interpolation';
}

const drawing = artworkModule(() => import('./draw-video-effects'));

registerPixelEffect('ntscColors', {
  label: 'NTSC Colors',
  command: 'effect.video.ntsc',
  defaults: {},
  noDialog: true,
  draw: (...layer) => now(drawing)?.drawNtscColors(...layer),
  outset: () => 0,
});

registerPixelEffect<DeinterlaceOptions>('deinterlace', {
  label: 'De-Interlace',
  command: 'effect.video.deinterlace',
  defaults: { eliminate: 'odd', create: 'interpolation' },
  enums: { eliminate: ['odd', 'even'], create: ['duplication', 'interpolation'] },
  describe: ({ eliminate }) => `De-Interlace (${eliminate} lines)`,
  draw: (...layer) => now(drawing)?.drawDeinterlaced(...layer),
  // A line beside the object may get a part of it. At the lowest resolution lines are two points high.
  outset: () => 2,
});
