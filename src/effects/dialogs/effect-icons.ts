/*
 * Adds icons for two kinds of dialog buttons and draws one icon for each warp style by running the
 * real warp on a small box. The warped outline is centered, shrunk if necessary and written as
 * path data.
 */
import { subpathsBounds } from '../../core/geometry/curves';
import { scaleMatrix, translateMatrix } from '../../core/geometry/matrix';
import { lineAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import { WARP_STYLES, type WarpStyle } from '../../engines/distortion/effect-options';
import { transformSubpath } from '../../engines/distortion/transform-copies';
import { warpSubpaths } from '../../engines/distortion/warp';
import { writePathData } from '../../engines/svg/write-path-data';
import { addIcons, type IconDrawing } from '../../shell/ui/icons';

const BOX = { x: 4, y: 8, w: 16, h: 8 };
const LINKS: IconDrawing = [
  ['path', { d: 'm11 6 1.5-1.5a5 5 0 0 1 7 7L18 13' }],
  ['path', { d: 'm13 18-1.5 1.5a5 5 0 0 1-7-7L6 11' }],
];

/**
 * Lives at module level, so later calls return early for as long as the module is loaded.
 */
let registered = false;

/** Registers the icons of warp styles and dialog buttons. Only runs once. */
export function registerEffectIcons(): void {
  if (registered) return;
  registered = true;
  addIcons({
    'fx-seed': [
      ['rect', { x: '4', y: '4', width: '16', height: '16', rx: '3' }],
      dot(8.5),
      dot(12),
      dot(15.5),
    ],
    'fx-link': [...LINKS, ['path', { d: 'm9 15 6-6' }]],
    'fx-unlink': [...LINKS, ['path', { d: 'm4 4 16 16' }]],
  });
  for (const { id } of WARP_STYLES)
    addIcons({ [`warp-${id}`]: [['path', { d: warpIconPathData(id), 'stroke-width': '1.5' }]] });
}

/** Returns a warped box with its center line as an icon path. */
function warpIconPathData(style: WarpStyle): string {
  const box = { anchors: roundedRectAnchors(BOX.x, BOX.y, BOX.w, BOX.h), closed: true };
  // This line runs through the middle of the box, at 8 + 8 / 2 = 12, and shows how the warp bends
  // the inside.
  const middle = { anchors: lineAnchors(4, 12, 20, 12), closed: false };
  const warp = { style, bend: style === 'twist' ? 0.5 : 0.6, vertical: false, distortH: 0, distortV: 0 };
  const bent = warpSubpaths([box, middle], warp, BOX, 0.05);
  const { x, y, w, h } = subpathsBounds(bent)!;
  // Only shrinks: a longer side of 25 gives 20 / 25 = 0.8, while one of 16 keeps its size. The 1
  // in the maximum prevents a division by zero.
  const fit = scaleMatrix(Math.min(1, 20 / Math.max(w, h, 1)), undefined, 12, 12);
  const center = translateMatrix(12 - x - w / 2, 12 - y - h / 2);
  // Centering has to come first, because the scaling is set up around the point 12, 12.
  const fitted = bent.map(subpath => transformSubpath(transformSubpath(subpath, center), fit));
  return writePathData(fitted, { precision: 2 });
}

/**
 * One number serves for both coordinates, so the three dots lie on a diagonal.
 */
function dot(at: number): IconDrawing[number] {
  return ['circle', { cx: String(at), cy: String(at), r: '1.2', fill: 'currentColor', stroke: 'none' }];
}
