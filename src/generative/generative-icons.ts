/*
 * Defines the icons of the generative features as lists of SVG parts, built by small helpers while
 * the module loads.
 */
import { FILLED, type IconPart, line, ring } from '../shell/ui/icon-parts';
import type { IconDrawing } from '../shell/ui/icons';

/**
 * The extra attributes are spread last, so they can replace the defaults, as `rx: '0'` does for
 * square corners.
 */
const box = (x: number, y: number, size: number, more: Record<string, string> = {}): IconPart => [
  'rect',
  { x: String(x), y: String(y), width: String(size), height: String(size), rx: '2', ...more },
];
const THIN = '1.5';

/** Draws a four-pointed star with concave sides. */
function sparkleIcon(x: number, y: number, r: number): IconPart {
  // Both offsets put the control points close to the centre, which bends the sides inwards. For x
  // 17, y 5 and r 3 they are 0.6 and 2.4, so the first curve runs from 17 2 to 20 5 with its
  // control point at 17.6 4.4.
  const a = round(0.2 * r);
  const b = round(0.8 * r);
  const point = (px: number, py: number) => `${round(px)} ${round(py)}`;
  const d = [
    `M${point(x, y - r)}`,
    `Q${point(x + a, y - r + b)} ${point(x + r, y)}`,
    `Q${point(x + r - b, y + a)} ${point(x, y + r)}`,
    `Q${point(x - a, y + r - b)} ${point(x - r, y)}`,
    `Q${point(x - r + b, y - a)} ${point(x, y - r)}z`,
  ];
  return line(d.join(''), THIN);
}

/**
 * Must stay above the icon table, whose initializer already calls it through `sparkleIcon`.
 */
const round = (value: number): number => Math.round(value * 100) / 100;

/**
 * The history panel refers to some of these keys as plain strings, so the compiler won't notice a
 * renamed key.
 */
export const GENERATIVE_ICONS: Readonly<Record<string, IconDrawing>> = {
  'gen-vectors': [
    line('M3 20C4 12 8 9 14 15'),
    line('M8 21 20 9', THIN),
    box(12.5, 13.5, 3, { rx: '0' }),
    sparkleIcon(18, 6, 3.5),
  ],
  'gen-shape-fill': [
    line('M12 3c6 0 9 4 9 9s-4 9-9 9-9-3-9-8 3-10 9-10z'),
    line('M8 15l7-7', THIN),
    line('M11 17l6-6', THIN),
  ],
  'gen-pattern': [box(3, 3, 18), ring(8, 8, 1.5), ring(16, 16, 1.5), line('M14.5 9.5l3-3M6.5 17.5l3-3')],
  'gen-recolor': [
    ['rect', { x: '3', y: '3', width: '7', height: '18', rx: '2' }],
    line('m10 12 5-4 4 5-9 7'),
    line('M14 21h7v-6'),
    sparkleIcon(17, 5, 3),
  ],
  'gen-text': [line('M3 6h10M3 11h13M3 16h17M3 21h9'), sparkleIcon(19, 6, 3)],
  'gen-history': [line('M7 5V3h14v14h-2'), box(3, 7, 14), line('M10 10.5V14l2.5 1.5')],
  'gen-remove-bg': [
    ...[box(3, 3, 4), box(11, 3, 4), box(7, 7, 4), box(3, 11, 4)].map(
      ([tag, shape]): IconPart => [tag, { ...shape, ...FILLED, rx: '0', opacity: '0.45' }],
    ),
    ring(14, 11, 3.5),
    line('M7 21c0-4 3-6 7-6s7 2 7 6'),
  ],
  'gen-idea': [line('M9 16c0-2-3-3-3-7a6 6 0 0 1 12 0c0 4-3 5-3 7z'), line('M9.5 19h5M10.5 21.5h3')],
};
