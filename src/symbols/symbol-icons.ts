import { FILLED, type IconPart, line } from '../shell/ui/icon-parts';
import { addIcons } from '../shell/ui/icons';

const box = (x: number, y: number, w: number, h: number, rx = 1): IconPart => [
  'rect',
  { x: `${x}`, y: `${y}`, width: `${w}`, height: `${h}`, rx: `${rx}` },
];
const outline = (x: number, y: number, r: number) =>
  `M${x} ${y - r} ${x + r} ${y} ${x} ${y + r} ${x - r} ${y}z`;
const solid = (d: string, opacity?: string): IconPart => [
  'path',
  { d, ...FILLED, ...(opacity && { opacity }) },
];
/** The diamond represents a symbol in all icons. */
const diamond = (x: number, y: number, r: number) => line(outline(x, y, r));
const solidDiamond = (x: number, y: number, r: number) => solid(outline(x, y, r));

/** Registers the icons of symbols, their panel and their tools. */
export function registerSymbolIcons(): void {
  addIcons({
    symbol: [box(3.5, 3.5, 17, 17, 4), solidDiamond(12, 12, 4.5)],
    'symbol-place': [line('M3 12h8M8 8.500 11.500 12 8 15.500'), diamond(17, 12, 4.5)],
    'symbol-break': [line('M8.500 6 3 12l5.500 6M15.500 6 21 12l-5.500 6'), line('M14 4 10 20')],
    'symbol-new': [diamond(9.5, 13.5, 6.5), line('M18 3v7M14.500 6.500h7')],
    'symbol-library': [
      box(3.5, 4, 4.5, 16),
      box(8, 4, 4.5, 16),
      line('M14.500 5.500 18.500 4.500 21.500 19 17.500 20z'),
    ],
    'symbols-grid': [
      box(4, 4, 6.5, 6.5),
      box(13.5, 4, 6.5, 6.5),
      box(4, 13.5, 6.5, 6.5),
      box(13.5, 13.5, 6.5, 6.5),
    ],
    'symbols-list-small': [
      ...[4, 10.5, 17].flatMap(y => [box(4, y, 3, 3, 0.5), line(`M10.5 ${y + 1.5}H20`)]),
    ],
    'symbols-list-large': [
      ...[4, 14].flatMap(y => [box(4, y, 6, 6), line(`M13 ${y + 1.5}h7M13 ${y + 4.5}h5`)]),
    ],
    'tool-symbol-shifter': [diamond(7.5, 12, 4.5), line('M14 12h7M18 8.500 21.500 12 18 15.500')],
    'tool-symbol-scruncher': [
      solidDiamond(12, 8, 3),
      solidDiamond(8, 14.5, 3),
      solidDiamond(16, 14.5, 3),
      line('M3 4l2.500 2.500M21 4l-2.500 2.500M12 21.500V19'),
    ],
    'tool-symbol-sizer': [solidDiamond(6, 16, 3), diamond(15, 10, 6.5)],
    'tool-symbol-spinner': [diamond(12, 12, 4), line('M20 12a8 8 0 1 1-2.500-5.800M18 2.500v4h-4')],
    'tool-symbol-stainer': [
      diamond(9, 9.5, 6),
      solid('M17.500 12.500c2 2.600 3 4 3 5.400a3 3 0 0 1-6 0c0-1.400 1-2.800 3-5.400z'),
    ],
    'tool-symbol-screener': [
      diamond(8.5, 12, 5.5),
      ...['1', '0.6', '0.3'].map((opacity, i) => solid(`M${15.5 + i * 2.5} 6.500h1.500v11h-1.500z`, opacity)),
    ],
    'tool-symbol-styler': [
      diamond(9.5, 13.5, 6),
      solid('M18 3l1.200 2.800L22 7l-2.800 1.200L18 11l-1.200-2.800L14 7l2.800-1.200z'),
    ],
  });
}
