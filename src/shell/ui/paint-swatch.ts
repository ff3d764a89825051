import { roundTo } from '../../base/numbers';
import type { BlendMode } from '../../core/document/node';
import type { FreeformPaint, GradientStop, Paint, PatternPaint } from '../../core/document/paint-types';
import { hexToRgb, isHexColor, normalizeHex } from '../../engines/paint/color';
import { mixHex, shownGradientStops } from '../../engines/paint/gradient';
import { buildElement } from './build-element';
import './paint-swatch.css';

export const BLEND_MODE_LABELS: Readonly<Record<BlendMode, string>> = {
  normal: 'Normal',
  darken: 'Darken',
  multiply: 'Multiply',
  colorBurn: 'Color Burn',
  lighten: 'Lighten',
  screen: 'Screen',
  colorDodge: 'Color Dodge',
  overlay: 'Overlay',
  softLight: 'Soft Light',
  hardLight: 'Hard Light',
  difference: 'Difference',
  exclusion: 'Exclusion',
  hue: 'Hue',
  saturation: 'Saturation',
  color: 'Color',
  luminosity: 'Luminosity',
};

/** How paints that features own are shown as a CSS background; each feature sets its own. */
export const paintCssRenderers: {
  freeform?(paint: FreeformPaint): string | null | undefined;
  pattern?(paint: PatternPaint): string | null | undefined;
} = {};

/** A small field that shows a paint, crossed out for none and with a question mark for several. */
export function paintSwatch(
  paint: Paint | null | undefined,
  { className = '', mixed = false }: { className?: string; mixed?: boolean } = {},
): HTMLElement {
  const chip = buildElement('span', { class: `paint-swatch ${className}`.trim() });
  updatePaintSwatch(chip, paint, mixed);
  return chip;
}

export function updatePaintSwatch(chip: HTMLElement, paint: Paint | null | undefined, mixed = false): void {
  chip.classList.toggle('none', !paint && !mixed);
  chip.classList.toggle('mixed', mixed);
  chip.style.background = (!mixed && paintToCss(paint)) || '';
}

/** A paint as a CSS background, or null when there is nothing to show. */
export function paintToCss(paint: Paint | null | undefined): string | null {
  if (!paint) return null;
  switch (paint.type) {
    case 'solid':
      return plainColor(paint.color);
    case 'linear':
      return `linear-gradient(${90 - (paint.angle || 0)}deg, ${stopList(paint.stops)})`;
    case 'radial':
      return `radial-gradient(circle, ${stopList(paint.stops)})`;
    case 'freeform':
      return paintCssRenderers.freeform?.(paint) ?? null;
    case 'pattern':
      return paintCssRenderers.pattern?.(paint) ?? null;
  }
}

/** Pieces into which the way between two stops is cut where CSS would mix their colours otherwise than drawing. */
const PIECES = 8;

/**
 * The stops as CSS wants them. It weighs colours by their opacity, so that between two unequal ones the artwork shows
 * another colour; stops in between hold the right ones.
 */
function stopList(stops: readonly GradientStop[]): string {
  const sorted = shownGradientStops(stops);
  const percent = (stop: GradientStop) => Math.round(stop.offset * 100);
  return sorted
    .flatMap((stop, i) => {
      const { color, opacity = 1 } = stop;
      const own = `${cssColor(color, opacity)} ${percent(stop)}%`;
      const next = sorted[i + 1];
      if (!next || (next.opacity ?? 1) === opacity || next.color === color) return own;
      const between = Array.from({ length: PIECES - 1 }, (_, k) => {
        const t = (k + 1) / PIECES;
        const mixed = roundTo(opacity + ((next.opacity ?? 1) - opacity) * t, 4);
        const place = roundTo(percent(stop) + (percent(next) - percent(stop)) * t, 2);
        return `${cssColor(mixHex(color, next.color, t), mixed)} ${place}%`;
      });
      return [own, ...between];
    })
    .join(', ');
}

function cssColor(color: string, opacity: number): string {
  if (opacity >= 1) return plainColor(color);
  const { r, g, b } = hexToRgb(color);
  return `rgba(${r}, ${g}, ${b}, ${opacity})`;
}

/** Colours come from documents: anything but a colour could make the style load something from elsewhere. */
function plainColor(color: string): string {
  return color.startsWith('#') && isHexColor(color) ? color : normalizeHex(color);
}
