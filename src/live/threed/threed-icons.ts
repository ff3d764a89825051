import { type IconPart, line, ring } from '../../shell/ui/icon-parts';
import type { IconDrawing } from '../../shell/ui/icons';

const dashed = (d: string): IconPart => ['path', { d, 'stroke-dasharray': '2 2.5' }];

/** Icons for the 3D panel and its commands. */
export const THREE_D_ICONS: Readonly<Record<string, IconDrawing>> = {
  'three-d': [line('M12 3 20 7.5v9L12 21l-8-4.5v-9Z'), line('M4 7.5 12 12l8-4.5M12 12v9')],
  'three-d-rotate': [line('M8 5l8 3v11l-8-3Z'), dashed('M4 17c-3 3 12 6 16 0m0 0v-3m0 3h-3')],
  'three-d-extrude': [line('M4 9h11v11H4Z'), line('M4 9l5-5h11l-5 5M20 4v11l-5 5')],
  'three-d-revolve': [
    dashed('M12 3v18'),
    line('M7 4c0 5 3 5 3 8 0 2-5 3-5 5 0 5 14 5 14 0 0-2-5-3-5-5 0-3 3-3 3-8'),
    ['ellipse', { cx: '12', cy: '4', rx: '5', ry: '1.5' }],
  ],
  'three-d-inflate': [
    line('M4 5c5 2 11 2 16 0-2 5-2 9 0 14-5-2-11-2-16 0 2-5 2-9 0-14Z'),
    line('M9 10c1-1.5 3-2 5-1.8'),
  ],
  'three-d-light': [ring(14, 14, 5), line('M7.5 7.5 5 5M12 6V3M6 12H3')],
  'three-d-material': [
    ring(12, 12, 8.5),
    line('M8 9.5c.6-1.3 1.600-2 3-2.300M8 17.500c4 1.500 8-.500 9.500-4.500'),
  ],
};
