/*
 * Defines the drawings for the asset export panel and for collecting objects as one or several
 * assets, keyed by icon name.
 */
import type { IconDrawing } from '../../shell/ui/icons';

/**
 * `square(3, 13, 8)` covers x from 3 to 11 and y from 13 to 21.
 */
const square = (x: number, y: number, size: number): IconDrawing[number] => [
  'rect',
  { x: String(x), y: String(y), width: String(size), height: String(size), rx: '1' },
];

export const ASSET_ICONS: Readonly<Record<string, IconDrawing>> = {
  'panel-asset-export': [
    square(3, 13, 8),
    square(13, 13, 8),
    ['path', { d: 'M12 10V3M8.5 6.5 12 3l3.5 3.5' }],
  ],
  'asset-collect-one': [square(3, 3, 12), ['path', { d: 'M18 14v8M14 18h8' }]],
  'asset-collect-each': [
    square(3, 3, 7),
    square(14, 3, 7),
    square(3, 14, 7),
    ['path', { d: 'M17.5 14v7M14 17.5h7' }],
  ],
};
