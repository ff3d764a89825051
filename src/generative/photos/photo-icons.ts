/*
 * Describes the icons of the photo tools as lists of SVG elements with their attributes, keyed by
 * icon name.
 */
import type { IconDrawing } from '../../shell/ui/icons';

/**
 * Spread into secondary shapes, such as corner marks and dashed frames, to make their strokes
 * lighter than the main ones.
 */
const THIN = { 'stroke-width': '1.5' };

export const PHOTO_ICONS: Readonly<Record<string, IconDrawing>> = {
  'match-font': [
    ['path', { d: 'M3 18 8.5 5 14 18M5 13.5h7' }],
    ['circle', { cx: '17.5', cy: '15.5', r: '3' }],
    ['path', { d: 'm19.7 17.7 2 2' }],
  ],
  'expand-image': [
    ['rect', { x: '7', y: '7', width: '10', height: '10', rx: '1' }],
    ['path', { d: 'M3 6V3h3M18 3h3v3M21 18v3h-3M6 21H3v-3', ...THIN }],
    ['path', { d: 'm8.5 15 2.5-3 2 2 1.5-1.5 1 1', ...THIN }],
  ],
  'fill-bleed': [
    ['rect', { x: '6', y: '6', width: '12', height: '12', rx: '1' }],
    ['rect', { x: '2.5', y: '2.5', width: '19', height: '19', 'stroke-dasharray': '2.5 2.5', ...THIN }],
  ],
};
