/*
 * Draws the icons of Image Trace from shared shape helpers and keeps them in one table, looked up
 * by name. The panel uses `trace-compare` for a button, and `trace-paths`, `trace-anchors` and
 * `trace-colors` for its statistics.
 */
import { box, filledPathElement, line, ring } from '../../shell/ui/icon-parts';
import type { IconDrawing } from '../../shell/ui/icons';

/**
 * The filled strip in `trace-grays` follows the right edge of this frame: 3 + 18 = 21 across, 4 to
 * 20 down, corner radius 2. Change both together.
 */
const FRAME = box(3, 4, 18, 16, { rx: '2' });

/** Icons for Image Trace, its presets and its statistics. */
export const TRACE_ICONS: Readonly<Record<string, IconDrawing>> = {
  'trace-image': [FRAME, line('M6 16c3-8 6-8 8-3s3 2 4-2'), filledPathElement('M5 15h2v2H5zM17 10h2v2h-2z')],
  'trace-auto': [line('M5 19 15 9'), line('M17 3v4M15 5h4M19 11v3M17.5 12.5h3M8 4v3M6.5 5.5h3')],
  'trace-photo-high': [FRAME, line('m4 17 5-6 4 4 3-3 4 5'), ring(16, 8.5, 1.5)],
  'trace-photo-low': [FRAME, line('m4 18 7-8 9 8')],
  'trace-grays': [
    FRAME,
    line('M9 4v16M15 4v16'),
    filledPathElement('M15 4h4a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2h-4z'),
  ],
  'trace-bw': [ring(12, 12, 8.5), filledPathElement('M12 3.5a8.5 8.5 0 0 1 0 17z')],
  'trace-line-art': [line('M4 18C6 6 10 6 12 12s5 6 8-6'), line('M4 21h16')],
  'trace-compare': [FRAME, line('M12 2v20'), line('m9 9-3 3 3 3M15 9l3 3-3 3')],
  'trace-paths': [line('M4 18C8 4 16 20 20 6')],
  'trace-anchors': [line('M6 17 17 6'), line('M3 15h5v5H3zM15 4h5v5h-5z')],
  'trace-colors': [ring(9, 9, 5), ring(15, 9, 5), ring(12, 15, 5)],
};
