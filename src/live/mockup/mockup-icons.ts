/*
 * Holds two icon drawings, keyed by icon name, that share one tilted four-sided path inside
 * different frames.
 */
import type { IconDrawing } from '../../shell/ui/icons';

const TILTED = ['path', { d: 'M8 9.5 15 8l1.5 7L8.5 16z', 'stroke-width': '1.5' }] as const;

export const MOCKUP_ICONS: Readonly<Record<string, IconDrawing>> = {
  mockup: [['rect', { x: '2', y: '4', width: '20', height: '16', rx: '2' }], [...TILTED]],
  'mockup-detect': [['path', { d: 'M3 8V4h4M17 4h4v4M21 16v4h-4M7 20H3v-4' }], [...TILTED]],
};
