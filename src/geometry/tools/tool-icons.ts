import { dot, line } from '../../shell/ui/icon-parts';
import type { IconDrawing } from '../../shell/ui/icons';

/** The icons of the tools that distort and sketch shapes. */
export const RESHAPE_ICONS: Readonly<Record<string, IconDrawing>> = {
  'tool-warp': [
    line('M2.5 19.5c7 0 4.5-13 11-13 3.5 0 4 4 1.5 4.5 1 4.5 3.5 8.5 6.5 8.5M17.5 4.5h4M19.5 2.5l2 2-2 2'),
  ],
  'tool-twirl': [
    line('M12.5 12a1.5 1.5 0 0 1 3 .5c0 3-4.5 4.5-7 1.5s-1-8.5 4-8.5c6 0 9 6 6.5 10.5s-8.5 6-13 2.5'),
  ],
  'tool-pucker': [line('M4 4c5 4 11 4 16 0-4 5-4 11 0 16-5-4-11-4-16 0 4-5 4-11 0-16z'), dot(12, 12)],
  'tool-bloat': [line('M6 6q6-6 12 0 6 6 0 12-6 6-12 0-6-6 0-12z'), dot(12, 12)],
  'tool-scallop': [line('M3 7.5c0 6 6 6 6 0 0 6 6 6 6 0 0 6 6 6 6 0M3 7.5V19h18V7.5')],
  'tool-crystallize': [line('M3 19.5 5.5 9l3.5 7 3-13 3 13 3.5-7L21 19.5z')],
  'tool-wrinkle': [line('m2.5 12 2-3.5 2.5 6 2-9 3 13 2.5-9 2 5 2-4.5 3 4')],
  'tool-pin-warp': [line('M2.5 19c5.5-4.5 13.5-4.5 19 0M12 15.5V9.5'), dot(12, 6.5, 3.5)],
  'tool-sketch-shape': [
    line('M11.5 4H4v16h16v-7.5'),
    line('m9.5 14.5.8-3.2 8-8a1.7 1.7 0 0 1 2.4 2.4l-8 8z'),
  ],
};
