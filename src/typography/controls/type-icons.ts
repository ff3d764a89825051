import { type IconPart, line } from '../../shell/ui/icon-parts';
import { addIcons } from '../../shell/ui/icons';

/** Icons of type attributes. Loaded with the first control that uses one. */

/** Draws a capital A on a baseline. */
const letterA = (x: number, baseline: number, width: number, height: number): IconPart => {
  const [half, bar] = [width / 2, height * 0.35];
  const inset = half * 0.35;
  return line(
    `M${x} ${baseline}l${half} ${-height} ${half} ${height}M${x + inset} ${baseline - bar}h${width - 2 * inset}`,
    '1.5',
  );
};
const upDown = (x: number, top: number, bottom: number): IconPart =>
  line(
    `M${x} ${top}v${bottom - top}M${x - 2.5} ${top + 2.5}l2.5-2.5 2.5 2.5M${x - 2.5} ${bottom - 2.5}l2.5 2.5 2.5-2.5`,
    '1.5',
  );
const leftRight = (left: number, right: number, y: number): IconPart =>
  line(
    `M${left} ${y}h${right - left}M${left + 2.5} ${y - 2.5}l-2.5 2.5 2.5 2.5M${right - 2.5} ${y - 2.5}l2.5 2.5-2.5 2.5`,
    '1.5',
  );
const box = (x: number, y: number, size: number): IconPart =>
  line(`M${x} ${y}h${size}v${size}h-${size}z`, '1.5');
/** Draws lines of text. */
const textLines = (x: number, ...ys: number[]): IconPart =>
  line(ys.map(y => `M${x} ${y}H21`).join(''), '1.5');

addIcons({
  'small-caps': [letterA(2, 19, 11, 14), letterA(14.5, 19, 7.5, 8.5)],
  'font-size': [letterA(2, 19, 8, 9), letterA(10.5, 19, 11.5, 15)],
  leading: [line('M3 3.5h18M3 20.5h18', '1.5'), letterA(7, 17.5, 10, 11)],
  tracking: [letterA(2, 13, 8.5, 10), letterA(13.5, 13, 8.5, 10), leftRight(3, 21, 18.5)],
  kerning: [letterA(2, 13, 9, 10), line('m12.5 3 4.5 10L21.5 3', '1.5'), leftRight(3, 21, 18.5)],
  'vertical-scale': [upDown(4.5, 4, 20), letterA(9.5, 19, 11.5, 14)],
  'horizontal-scale': [letterA(6, 14, 12, 11), leftRight(3, 21, 19)],
  'baseline-shift': [letterA(2.5, 18, 9, 11), letterA(13.5, 13, 8, 9), line('M2 21.5h20', '1.25')],
  'char-rotation': [letterA(8, 20, 12, 13), line('M3 14a9 9 0 0 1 9-10M9.5 1.5 12.5 4 9.5 6.5', '1.5')],
  'text-language': [
    ['circle', { cx: '12', cy: '12', r: '9', 'stroke-width': '1.5' }],
    line('M3 12h18M12 3c3 2.5 4 5.5 4 9s-1 6.5-4 9c-3-2.5-4-5.5-4-9s1-6.5 4-9', '1.5'),
  ],
  antialias: [letterA(2, 19, 10, 13), line('M15 19v-4M18 19v-8M21 19V6', '1.75')],
  'font-height': [letterA(2.5, 19, 12, 14), upDown(19, 5, 19)],

  'indent-left': [line('M3 4v16M5.5 12h4M7.5 9.5 10 12l-2.5 2.5', '1.5'), textLines(13, 6, 12, 18)],
  'indent-right': [
    line('M21 4v16M18.5 12h-4M16.5 9.5 14 12l2.5 2.5', '1.5'),
    line('M3 6h8M3 12h8M3 18h8', '1.5'),
  ],
  'indent-first': [line('M3 6h4M5.5 3.5 8 6 5.5 8.5', '1.5'), textLines(11, 6), textLines(3, 12, 18)],
  'space-before': [line('M12 10V3M9.5 5.5 12 3l2.5 2.5', '1.5'), textLines(3, 13.5, 17, 20.5)],
  'space-after': [line('M12 14v7M9.5 18.5 12 21l2.5-2.5', '1.5'), textLines(3, 3.5, 7, 10.5)],
  'optical-margin': [line('M5 3v18M19 3v18', '1.25'), line('M2.5 8H19M5 12h16.5M2.5 16H19', '1.5')],
  kinsoku: [
    textLines(3, 5),
    line('M3 11h7M3 17h7', '1.5'),
    ['circle', { cx: '17', cy: '15.5', r: '4.5', 'stroke-width': '1.5' }],
    line('m14 12.5 6 6', '1.5'),
  ],
  tsume: [box(8, 8, 8), line('M1.5 12H6M4 9.5 6.5 12 4 14.5M22.5 12H18M20 9.5 17.5 12l2.5 2.5', '1.5')],
  'clear-overrides': [
    line('M3 5.5V4h12v1.5M9 4v15M6.5 19h5', '1.75'),
    line('m15.5 13.5 6 6M21.5 13.5l-6 6', '1.5'),
  ],
  'style-new': [['rect', { x: '3', y: '3', width: '18', height: '18', rx: '3' }], line('M12 8v8M8 12h8')],
  'aki-before': [box(12, 7, 9), line('M3 5v14M10 11.5H5.5M7.5 9.5l-2 2 2 2', '1.5')],
  'aki-after': [box(3, 7, 9), line('M21 5v14M14 11.5h4.5M16.5 9.5l2 2-2 2', '1.5')],
});
