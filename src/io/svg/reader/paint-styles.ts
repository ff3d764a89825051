import { getOrMake } from '../../../base/get-or-make';
import { clamp } from '../../../base/numbers';
import type { StyleFields } from '../../../core/document/node';
import type { Paint, SolidPaint } from '../../../core/document/paint-types';
import { matrixScaleFactor } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import { readDashes } from '../../../engines/paint/dash-alignment';
import { parseOpacity, svgLength } from '../../../engines/svg/lengths';
import { resolveSvgColor } from '../../../engines/svg/svg-color';
import { type ComputedStyle, isGiven, SVG_STYLE_DEFAULTS } from './computed-style';
import { readGradient } from './gradients';
import { patternColor, patternSwatchPaint } from './pattern-swatches';
import { solidPaint } from './solid-paint';
import { diagonalOf, type SvgSource, type WalkContext } from './svg-source';

export type PaintStyle = Pick<
  StyleFields,
  'fill' | 'stroke' | 'strokeWidth' | 'strokeCap' | 'strokeJoin' | 'miterLimit' | 'dash' | 'dashOffset'
>;

/** Returns the bounding box of the painted object in its user space. Only gradients call it. */
export type Bounds = () => Rect | null;

/** Returns fill, stroke and dashes of a style, in document points. */
export function paintStyle(
  source: SvgSource,
  context: WalkContext,
  bounds: Bounds,
  isFilled = true,
): PaintStyle {
  const { style, ctm } = context;
  const scale = style['vector-effect'] === 'non-scaling-stroke' ? 1 : matrixScaleFactor(ctm);
  const length = (text: string, fallback: number) =>
    svgLength(text, { ref: diagonalOf(context), fontSize: style['font-size'], fallback });
  const fill = isFilled ? readPaint(source, style.fill, style['fill-opacity'], context, bounds) : null;
  const strokeWidth = length(style['stroke-width'], 1) * scale;
  const stroke =
    strokeWidth > 0 ? readPaint(source, style.stroke, style['stroke-opacity'], context, bounds) : null;
  const dash = stroke ? dashesOf(style, length).map(each => each * scale) : [];
  const [cap, join] = [style['stroke-linecap'], style['stroke-linejoin']];
  return {
    fill,
    stroke,
    strokeWidth: stroke ? strokeWidth : 1,
    strokeCap: cap === 'round' || cap === 'square' ? cap : 'butt',
    strokeJoin: join === 'round' || join === 'bevel' ? join : 'miter',
    miterLimit: clamp(Number(style['stroke-miterlimit']) || 4, 1, 1e6),
    dash,
    dashOffset: dash.length ? length(style['stroke-dashoffset'], 0) * scale : 0,
  };
}

/** Opaque versions of paints, shared by thousands of shapes. */
const opaque = new WeakMap<SolidPaint, SolidPaint>();

/**
 * Moves the opacity of an object's only paint to the object, where the panels show it and where it survives a
 * change of color. Not for objects with a filter, since shadows and glows depend on the opacity of the paint.
 */
export function withOwnOpacity<T extends Pick<StyleFields, 'fill' | 'stroke'>>(
  look: T,
  { style, isInStack }: WalkContext,
): T & { opacity?: number } {
  const { fill, stroke } = look;
  if (isInStack || isGiven(style.filter)) return look;
  const paint = fill && stroke ? null : (fill ?? stroke);
  if (paint?.type !== 'solid' || paint.opacity === undefined) return look;
  const { opacity, ...color } = paint;
  const plain = getOrMake(opaque, paint, () => color);
  return { ...look, [fill ? 'fill' : 'stroke']: plain, opacity };
}

function dashesOf(style: ComputedStyle, length: (text: string, fallback: number) => number): number[] {
  const text = style['stroke-dasharray'];
  if (text === 'none') return [];
  const dash = text
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(each => length(each, Number.NaN));
  if (!dash.every(each => each >= 0) || !dash.some(each => each > 0)) return [];
  return readDashes(dash.length % 2 ? [...dash, ...dash] : dash);
}

/** Returns the paint for a `fill` or `stroke` value; null for none. */
function readPaint(
  source: SvgSource,
  value: string,
  opacityText: string,
  context: WalkContext,
  bounds: Bounds,
): Paint | null {
  if (!value || value === 'none') return null;
  const { style, shown } = context;
  const opacity = parseOpacity(opacityText);
  if (value === 'context-fill') return shown?.().fill ?? null;
  if (value === 'context-stroke') return shown?.().stroke ?? null;
  if (/^url\(/i.test(value)) {
    const gradient = source.referenced(value, 'linearGradient', 'radialGradient');
    const paint = gradient && readGradient(source, gradient, context, bounds, opacity);
    if (paint) return paint;
    const pattern = source.referenced(value, 'pattern');
    const box = pattern && bounds();
    const swatch = box && opacity > 0 && patternSwatchPaint(source, pattern, context, box, opacity);
    if (swatch) return swatch;
    const instead = value.slice(value.indexOf(')') + 1).trim();
    if (instead) return readPaint(source, instead, opacityText, context, bounds);
    if (!pattern || box) return null;
    source.art.warn('Pattern fills were replaced with a flat color.');
    return solidPaint(patternColor(source, pattern) ?? '#808080', opacity);
  }
  const isCurrent = value.toLowerCase() === 'currentcolor';
  const name = isCurrent ? style.color : value;
  // Without a color in the file, `currentColor` is left to the page around it.
  const isOpen = isCurrent && name === SVG_STYLE_DEFAULTS.color;
  const key = `${isOpen ? value : name} ${opacity}`;
  let paint = source.art.colors.get(key);
  if (paint === undefined) {
    paint = colorPaint(name, opacity);
    if (paint && isOpen) paint.pageColor = paint.color;
    source.art.colors.set(key, paint);
  }
  return paint;
}

function colorPaint(name: string, opacity: number): SolidPaint | null {
  const color = resolveSvgColor(name);
  if (color) return solidPaint(color.hex, color.alpha * opacity);
  return name === 'none' || name === 'transparent' ? null : solidPaint('#000000', opacity);
}
