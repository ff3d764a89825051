import type { IconDrawing } from './icons';

/** What icons are drawn with, on their grid of 24 by 24 units. */
export type IconPart = IconDrawing[number];

export const FILLED = { fill: 'currentColor', stroke: 'none' };

export const line = (d: string, width = '1.75'): IconPart => ['path', { d, 'stroke-width': width }];

/** Returns a path filled with the text color. */
export function filledPathElement(d: string): IconPart {
  return ['path', { d, ...FILLED }];
}

/** Returns a dashed line, for removed parts and guides. */
export const dashed = (d: string): IconPart => [
  'path',
  { d, 'stroke-width': '1.5', 'stroke-dasharray': '2 2', 'stroke-linecap': 'butt' },
];

export const ring = (cx: number, cy: number, r = 2): IconPart => [
  'circle',
  { cx: `${cx}`, cy: `${cy}`, r: `${r}` },
];

export const dot = (cx: number, cy: number, r = 1.5): IconPart => [
  'circle',
  { cx: `${cx}`, cy: `${cy}`, r: `${r}`, ...FILLED },
];

export const box = (
  x: number,
  y: number,
  width: number,
  height = width,
  more: Readonly<Record<string, string>> = {},
): IconPart => ['rect', { x: `${x}`, y: `${y}`, width: `${width}`, height: `${height}`, ...more }];
