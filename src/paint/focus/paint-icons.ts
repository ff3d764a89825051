/*
 * Hands a single table of icons to the shared icon registry, and does so only when the exported
 * function is called, not on import. Each key names an icon and its value lists the shapes it is
 * put together from. Nearly all shapes come from the small builders of the icon parts; the middle
 * circle of the radial gradient is written out as a raw element with its own stroke width. The
 * coordinates stay between 0 and 24, with 12,12 as the center.
 */
import { box, dashed, dot, filledPathElement, line, ring } from '../../shell/ui/icon-parts';
import { addIcons } from '../../shell/ui/icons';

/**
 * Shared by both folder icons, so a change here moves both. The body runs from y 6 to y 20, which
 * is why the small plus of `folder-plus` is centered on 12,13 and not on 12,12.
 */
const FOLDER =
  'M20 20a2 2 0 0 0 2-2V8a2 2 0 0 0-2-2h-7.9a2 2 0 0 1-1.7-.9l-.8-1.2A2 2 0 0 0 7.9 3H4a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2Z';
/** The outline of a thick line. */
const STROKE = 'M2 7h20v10H2z';
/**
 * Two open strokes from 8 to 16, crossing at 12,12, the middle of the box in `add-stroke`.
 * `add-fill` can't use them, because cutting a hole takes a closed outline.
 */
const PLUS = 'M12 8v8M8 12h8';

/** Registers the icons for gradients, strokes and swatches. */
export function registerPaintIcons(): void {
  // In `add-fill` the plus runs against the direction of the square around it, so it stays a hole
  // under both SVG fill rules. Keep the directions opposite when editing that path.
  addIcons({
    'gradient-linear': [
      box(4, 4, 16),
      filledPathElement('M4 4h5v16H4z'),
      line('M12.5 4v16M16.5 4v16', '1.25'),
    ],
    'gradient-radial': [
      ring(12, 12, 9),
      ['circle', { cx: '12', cy: '12', r: '5.5', 'stroke-width': '1.25' }],
      dot(12, 12, 2.5),
    ],
    'gradient-freeform': [
      box(3, 3, 18),
      dashed('M8 8.5 16 11l-6 5z'),
      dot(8, 8.5, 2),
      dot(16, 11, 2),
      dot(10, 16, 2),
    ],

    'stroke-within': [box(3, 3, 18), box(8, 8, 8), line('M3 3l5 5M21 3l-5 5M3 21l5-5M21 21l-5-5', '1.25')],
    'stroke-along': [line(STROKE), filledPathElement('M2 7h6v10H2z'), line('M12 7v10M16.5 7v10', '1.25')],
    'stroke-across': [line(STROKE), filledPathElement('M2 7h20v4H2z'), line('M2 14h20', '1.25')],
    'dash-exact': [line('M4 9V4h7M15 4h5v3M20 11v6M17 20h-6M7 20H4v-5')],
    'dash-corners': [line('M4 8V4h4M16 4h4v4M20 16v4h-4M8 20H4v-4'), line('M11 4h2M11 20h2M4 11v2M20 11v2')],
    'arrow-beyond': [line('M2 12h10'), line('M12 5v14', '1.25'), filledPathElement('m12.5 7 9 5-9 5z')],
    'arrow-at-end': [line('M2 12h8'), line('M20 5v14', '1.25'), filledPathElement('m10 7 9 5-9 5z')],
    'panel-color-guide': [
      ring(12, 12, 9),
      dot(12, 6.5, 1.75),
      dot(7.25, 14.75, 1.75),
      dot(16.75, 14.75, 1.75),
      line('M12 6.5 7.25 14.75h9.5z', '1'),
    ],
    'stroke-panel': [line('M3 5.5h18', '1.25'), line('M3 11.5h18', '2.5'), line('M3 18.5h18', '4.5')],

    'add-stroke': [box(3, 3, 18), line(PLUS)],
    'add-fill': [
      filledPathElement(
        'M3 5a2 2 0 0 1 2-2h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2zM11 7v4H7v2h4v4h2v-4h4v-2h-4V7z',
      ),
    ],
    fx: [line('M11.5 5.5c-2.5-1.3-4 0-4.3 2.2L5.4 18.5M4.2 10h6.2M13 11l6.5 8M19.5 11 13 19')],
    'reduce-basic': [ring(12, 12, 9), line('M8 12h8')],
    'graphic-styles': [filledPathElement('M3 3h8v8H3z'), line('M14 4h6v6h-6zM4 14h6v6H4zM14 14h6v6h-6z')],

    'web-warning': [line('M12 2.5 20.5 7v10L12 21.5 3.5 17V7zM3.8 7.2 12 11.8l8.2-4.6M12 12v9.3', '1.5')],
    'gamut-warning': [line('M12 3.5 2.5 20h19zM12 10v4.5M12 17.3v.1')],
    'grid-view': [line('M4 4h6v6H4zM14 4h6v6h-6zM4 14h6v6H4zM14 14h6v6h-6z')],
    'list-view': [line('M9 5h12M9 12h12M9 19h12M4 5h.01M4 12h.01M4 19h.01')],
    library: [line('m16 6 4 14M12 6v14M8 8v12M4 4v16')],
    filter: [line('M3 6h18M7 12h10M10 18h4')],
    folder: [line(FOLDER)],
    'folder-plus': [line(FOLDER), line('M12 10v6M9 13h6')],
    ban: [ring(12, 12, 9.5), line('m5.3 5.3 13.4 13.4')],
  });
}
