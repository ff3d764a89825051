import type { IconDrawing } from '../../shell/ui/icons';

const box = (x: number, y: number, width: number, height = width) =>
  ['rect', { x: `${x}`, y: `${y}`, width: `${width}`, height: `${height}`, rx: '1' }] as const;
const line = (d: string) => ['path', { d }] as const;
const SQUARES = [box(3, 3, 6), box(15, 3, 6), box(3, 15, 6), box(15, 15, 6)];

/** Icons for the arrangements of artboards. */
export const LAYOUT_ICONS: Readonly<Record<string, IconDrawing>> = {
  'layout-gridRow': [...SQUARES, line('M9 6h6M9 18h6')],
  'layout-gridCol': [...SQUARES, line('M6 9v6M18 9v6')],
  'layout-row': [box(2, 8, 5, 8), box(9.5, 8, 5, 8), box(17, 8, 5, 8)],
  'layout-col': [box(8, 2, 8, 5), box(8, 9.5, 8, 5), box(8, 17, 8, 5)],
  'layout-rtl': [line('M20 12H4M10 6l-6 6 6 6')],
};
