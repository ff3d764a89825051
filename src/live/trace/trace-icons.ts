import type { IconDrawing } from '../../shell/ui/icons';

type Part = IconDrawing[number];
const line = (d: string, more: Record<string, string> = {}): Part => ['path', { d, ...more }];
const SOLID = { fill: 'currentColor', stroke: 'none' };
const FRAME: Part = ['rect', { x: '3', y: '4', width: '18', height: '16', rx: '2' }];

/** Icons for Image Trace, its presets and its statistics. */
export const TRACE_ICONS: Readonly<Record<string, IconDrawing>> = {
  'trace-image': [FRAME, line('M6 16c3-8 6-8 8-3s3 2 4-2'), line('M5 15h2v2H5zM17 10h2v2h-2z', SOLID)],
  'trace-auto': [line('M5 19 15 9'), line('M17 3v4M15 5h4M19 11v3M17.5 12.5h3M8 4v3M6.5 5.5h3')],
  'trace-photo-high': [FRAME, line('m4 17 5-6 4 4 3-3 4 5'), ['circle', { cx: '16', cy: '8.5', r: '1.5' }]],
  'trace-photo-low': [FRAME, line('m4 18 7-8 9 8')],
  'trace-grays': [FRAME, line('M9 4v16M15 4v16'), line('M15 4h4a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2h-4z', SOLID)],
  'trace-bw': [['circle', { cx: '12', cy: '12', r: '8.5' }], line('M12 3.5a8.5 8.5 0 0 1 0 17z', SOLID)],
  'trace-line-art': [line('M4 18C6 6 10 6 12 12s5 6 8-6'), line('M4 21h16')],
  'trace-compare': [FRAME, line('M12 2v20'), line('m9 9-3 3 3 3M15 9l3 3-3 3')],
  'trace-paths': [line('M4 18C8 4 16 20 20 6')],
  'trace-anchors': [line('M6 17 17 6'), line('M3 15h5v5H3zM15 4h5v5h-5z')],
  'trace-colors': [
    ['circle', { cx: '9', cy: '9', r: '5' }],
    ['circle', { cx: '15', cy: '9', r: '5' }],
    ['circle', { cx: '12', cy: '15', r: '5' }],
  ],
};
