import type { DeinterlaceOptions } from '../../engines/filters/video-filters';
import { registerFilterEffect } from '../pixel-effect';

/* Effects that prepare images for video. Importing this module registers them. */

registerFilterEffect('ntscColors', {
  label: 'NTSC Colors',
  command: 'effect.video.ntsc',
  defaults: {},
  noDialog: true,
  outset: () => 0,
});

registerFilterEffect<DeinterlaceOptions>('deinterlace', {
  label: 'De-Interlace',
  command: 'effect.video.deinterlace',
  defaults: { eliminate: 'odd', create: 'interpolation' },
  enums: { eliminate: ['odd', 'even'], create: ['duplication', 'interpolation'] },
  describe: ({ eliminate }) => `De-Interlace (${eliminate} lines)`,
  // Interpolation can paint a neighboring line. At the lowest resolution, lines are two points high.
  outset: () => 2,
});
