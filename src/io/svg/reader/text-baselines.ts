import type { CharAttrs } from '../../../core/document/text-types';
import { svgLength } from '../../../engines/svg/lengths';
import { measureTextWidth, scaledFontMetrics } from '../../../engines/type/layout/measure-text';
import type { ComputedStyle } from './computed-style';

const UNPAINTED = { fill: null, stroke: null, strokeWidth: 0 };

export function widthOf(text: string, char: CharAttrs): number {
  return measureTextWidth(text, { ...char, ...UNPAINTED });
}

export function fontMetrics(char: CharAttrs) {
  return scaledFontMetrics({ ...char, ...UNPAINTED });
}

/** Returns the height of a style's baseline above the alphabetic baseline of its font. */
export function baselineOffset(char: CharAttrs, style: ComputedStyle): number {
  const { ascent, descent, xHeight } = fontMetrics(char);
  const own = style['alignment-baseline'];
  switch (own && own !== 'auto' && own !== 'baseline' ? own : style['dominant-baseline']) {
    case 'text-before-edge':
    case 'before-edge':
    case 'text-top':
      return ascent;
    case 'hanging':
      return 0.8 * ascent;
    case 'mathematical':
      return 0.5 * ascent;
    case 'central':
      return 0.5 * (ascent - descent);
    case 'middle':
      return 0.5 * xHeight;
    case 'ideographic':
    case 'text-after-edge':
    case 'after-edge':
    case 'text-bottom':
      return -descent;
    default:
      return 0;
  }
}

/** Returns the `baseline-shift` of an element relative to its parent. */
export function baselineShift(style: ComputedStyle): number {
  const fontSize = style['font-size'];
  switch (style['baseline-shift']) {
    case 'super':
      return 0.55 * fontSize;
    case 'sub':
      return -0.55 * fontSize;
    default:
      return svgLength(style['baseline-shift'], { ref: fontSize, fontSize });
  }
}

/**
 * Returns the offset of a rotated character. SVG rotates characters around the start of their baseline, the
 * program around their center.
 */
export function turnOffset(character: string, char: CharAttrs, degrees: number): { x: number; y: number } {
  if (!degrees) return { x: 0, y: 0 };
  const angle = (degrees * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const [x, y] = [widthOf(character, { ...char, tracking: 0 }) / 2, -0.35 * char.fontSize];
  return { x: x * cos - y * sin - x, y: x * sin + y * cos - y };
}
