/*
 * Adds the line icons for brushes, brush removal, stroke options and flipping to the shared icon
 * set under the names that other code looks up.
 */
import { line } from '../shell/ui/icon-parts';
import { addIcons } from '../shell/ui/icons';

/** Registers the icons of brushes and width profiles. */
export function registerBrushIcons(): void {
  // Each name maps to a list of parts that together form one icon, such as two lines and a circle.
  addIcons({
    brushes: [
      line('M10.8 10.600 18.800 2.800a1.300 1.300 0 0 1 1.800 1.800L12.800 12.600'),
      line('M5.500 14.600c2.800.5 5.300-.4 5.300-2.500a2.300 2.300 0 0 0-4.600-.5c-.3 1.100.3 2-.7 3z'),
      line('M3 20c3-3 5 2.500 9 0s6-2 9 0'),
    ],
    'brush-remove': [line('M3 14c3-6 6 3 9-1s6-4 9-1'), line('M5 20 19 4')],
    'brush-stroke-options': [
      line('M3 9c3-5 6 3 9-1s6-3 9 0'),
      line('M3 18h7M16 18h5'),
      ['circle', { cx: '13', cy: '18', r: '2.5' }],
    ],
    'flip-along': [line('M7 3 4 6l3 3M17 3l3 3-3 3M4 6h16'), line('M4 17 20 13v8z')],
    'flip-across': [line('M3 7l3-3 3 3M3 17l3 3 3-3M6 4v16'), line('M13 20h8L13 6z')],
  });
}
