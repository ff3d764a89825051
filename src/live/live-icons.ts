/*
 * Holds the drawings of the live object icons as lists of SVG parts, looked up by icon name. Small
 * helpers build the parts that recur, and the drawings are laid out around a center at (12, 12).
 * Nothing is drawn here: the record is plain data.
 */
import { dot, filledPathElement, type IconPart, line, ring } from '../shell/ui/icon-parts';
import type { IconDrawing } from '../shell/ui/icons';

/**
 * Butt caps keep each dash at its stated length. Round or square caps would extend it at both ends
 * and narrow the gaps.
 */
const dashed = (d: string, dashes: string): IconPart => [
  'path',
  { d, 'stroke-dasharray': dashes, 'stroke-linecap': 'butt' },
];
/**
 * Without a height the box is a square: `box(4, 4, 6)` covers 4 to 10 both ways.
 */
const box = (x: number, y: number, width: number, height = width): IconPart => [
  'rect',
  { x: `${x}`, y: `${y}`, width: `${width}`, height: `${height}`, rx: '1' },
];

/**
 * Shared by two icons, so that the path looks the same in both. The rings of `objects-on-path` are
 * placed by hand to follow it, and have to be adjusted if it changes.
 */
const WAVE = 'M3 17C6 9 9 10 12 13S18 16 21 9';
/**
 * Spans 4 to 20 across and 5 to 19 down, which the lines drawn inside it rely on. Three columns
 * divide it at 4 + 16 / 3 = 9.33 and at 14.67. The brick rows shift the lower lines by half a
 * column, 2.67, to 6.67, 12 and 17.33.
 */
const GRID = box(4, 5, 16, 14);

/** The icons for repeats, objects on paths, Paint Regions and interlacing. */
export const LIVE_ICONS: Readonly<Record<string, IconDrawing>> = {
  'repeat-radial': [
    ring(12, 4.5),
    ring(18.5, 8.25),
    ring(18.5, 15.75),
    ring(12, 19.5),
    ring(5.5, 15.75),
    ring(5.5, 8.25),
  ],
  'repeat-grid': [box(4, 4, 6), box(14, 4, 6), box(4, 14, 6), box(14, 14, 6)],
  'repeat-mirror': [dashed('M12 3v18', '2 2.5'), line('M9 7 4 17h5zM15 7l5 10h-5z')],
  'grid-type-grid': [GRID, line('M4 12h16M9.33 5v14M14.67 5v14')],
  'grid-type-brick-row': [GRID, line('M4 12h16M9.33 5v7M14.67 5v7M6.67 12v7M12 12v7M17.33 12v7')],
  'grid-type-brick-col': [GRID, line('M12 5v14M4 9.67h8M4 14.33h8M12 7.33h8M12 12h8M12 16.67h8')],
  'repeat-instances': [
    ring(5.5, 15),
    ring(12, 8),
    ring(18.5, 15),
    dashed('M7 13.3 10.4 9.7M13.6 9.7 17 13.3', '1.5 1.5'),
  ],
  'repeat-radius': [
    ['circle', { cx: '12', cy: '12', r: '8', 'stroke-dasharray': '2.5 2' }],
    line('M12 12h8'),
    dot(12, 12),
  ],
  'repeat-start': [line('M12 20V5M9 8l3-3 3 3'), dot(12, 20)],
  'repeat-span': [line('M5.1 16A8 8 0 1 1 18.9 16M19.5 12.8 18.9 16l-3.1-.9'), dot(12, 12)],
  'spacing-h': [line('M4 4v16M20 4v16M8 12h8M10.5 9.5 8 12l2.5 2.5M13.5 9.5 16 12l-2.5 2.5')],
  'spacing-v': [line('M4 4h16M4 20h16M12 8v8M9.5 10.5 12 8l2.5 2.5M9.5 13.5 12 16l2.5-2.5')],
  'grid-cols': [box(4, 4, 16), line('M9.33 4v16M14.67 4v16')],
  'grid-rows': [box(4, 4, 16), line('M4 9.33h16M4 14.67h16')],
  'repeat-axis': [dashed('M7 20 17 4', '2 2'), line('M4 9l4 1.5L6 14z')],
  'objects-on-path': [line(WAVE), ring(6, 12), ring(12, 13), ring(18, 10)],
  'path-offset': [dashed(WAVE, '2 2'), line('M3 12v5h5')],
  'tool-paint-bucket': [
    line('M11 6l7 7-5.5 5.5a1.4 1.4 0 0 1-2 0l-5-5a1.4 1.4 0 0 1 0-2zM11 6 8.5 3.5'),
    line('M5 13h12.5', '1.5'),
    filledPathElement('M19 14.5c1 1.5 1.5 2.2 1.5 3a1.5 1.5 0 0 1-3 0c0-.8.5-1.5 1.5-3z'),
  ],
  'tool-region-select': [
    dashed('M3 3h11v11H3z', '2 2'),
    filledPathElement('M3 9h5v5z'),
    ['path', { d: 'M11 11l9 3.5-4 1.5-1.5 4z', fill: 'currentColor' }],
  ],
  'regions-gaps': [line('M4 18V6h7M20 6v12h-7'), dashed('M11 6h2M11 18h2', '1 1.5')],
  interlace: [ring(9, 12, 5.5), line('M15 6.5a5.5 5.5 0 1 1-1.2 9.7M13.2 8.5q.8.7 1.3 1.6')],
};
