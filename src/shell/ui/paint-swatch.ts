import { roundTo } from '../../base/numbers';
import type { BlendMode } from '../../core/document/node';
import type { FreeformPaint, GradientStop, Paint, PatternPaint } from '../../core/document/paint-types';
import { hexToRgb, isHexColor, mixColors, normalizeHex } from '../../engines/paint/color';
import { shownGradientStops } from '../../engines/paint/gradient';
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

/** Return paints of features as CSS backgrounds. Each feature sets its own. */
export const paintCssRenderers: {
  freeform?(paint: FreeformPaint): string | null | undefined;
  pattern?(paint: PatternPaint): string | null | undefined;
} = {};

/** Creates a swatch that shows a paint, a red line for no paint or a question mark for mixed paints. */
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

/** Returns a paint as a CSS background, or null if there is nothing to show. */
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

/** Number of segments between two stops whose colors CSS would interpolate differently from the canvas. */
const PIECES = 8;

/**
 * Returns gradient stops for CSS. CSS weights colors by their opacity when it interpolates, but the canvas
 * doesn't, so additional stops are inserted between stops with different opacities.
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
        return `${cssColor(mixColors(color, next.color, t), mixed)} ${place}%`;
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

/**
 * Returns a safe CSS color. Colors come from documents, and any other text could make the style load external
 * resources.
 */
function plainColor(color: string): string {
  return color.startsWith('#') && isHexColor(color) ? color : normalizeHex(color);
}
