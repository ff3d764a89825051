/*
 * Builds the icons for pattern swatches, options, the tile tool and the four overlap choices from
 * small shape parts, and registers them by name. Parts listed later are drawn on top.
 */
import { dot, FILLED, type IconPart } from '../../shell/ui/icon-parts';
import { addIcons } from '../../shell/ui/icons';

/**
 * Attributes are written as strings, and `more` comes last so that it can override the defaults.
 */
const square = (x: number, y: number, size: number, more: Record<string, string> = {}): IconPart => [
  'rect',
  { x: `${x}`, y: `${y}`, width: `${size}`, height: `${size}`, ...more },
];
const DASHED = { 'stroke-dasharray': '2 2' };

/** Two overlapping tiles. The one behind is dashed. */
const overlap = (front: [number, number], back: [number, number]): IconPart[] => [
  square(...back, 11, { rx: '1', ...DASHED }),
  square(...front, 11, { rx: '1', fill: 'currentColor', 'fill-opacity': '0.35' }),
];

/**
 * The overlap icons place two squares of 11 so that they share a strip: with x at 3 and 10, they
 * overlap from 10 to 14.
 */
export function registerPatternIcons(): void {
  addIcons({
    'pattern-swatch': [
      square(3, 3, 18, { rx: '2' }),
      dot(7, 8),
      dot(17, 8),
      dot(12, 12.5),
      dot(7, 16.5),
      dot(17, 16.5),
    ],
    'pattern-options': [
      square(3, 3, 8),
      square(13, 3, 8, DASHED),
      square(3, 13, 8, DASHED),
      square(13, 13, 8, DASHED),
      square(5.5, 5.5, 3, FILLED),
    ],
    'pattern-tile-tool': [
      square(6, 6, 12),
      [
        'path',
        { d: 'M6 1.500v3M18 1.500v3M6 19.500v3M18 19.500v3M1.500 6h3M1.500 18h3M19.500 6h3M19.500 18h3' },
      ],
      square(10.5, 10.5, 3, FILLED),
    ],
    'overlap-left': overlap([3, 7], [10, 6]),
    'overlap-right': overlap([10, 7], [3, 6]),
    'overlap-top': overlap([7, 3], [6, 10]),
    'overlap-bottom': overlap([7, 10], [6, 3]),
  });
}
