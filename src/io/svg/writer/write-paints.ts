import { clamp } from '../../../base/numbers';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import type { Node } from '../../../core/document/node';
import type { GradientPaint, Paint, RadialPaint } from '../../../core/document/paint-types';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { ellipseFrame, needsFrame } from '../../../core/render/elliptical-gradient';
import { inSpaceOf, spaceOf } from '../../../core/render/paint-space';
import { dashPatternOf, writtenDashes } from '../../../engines/paint/dash-alignment';
import {
  type GradientGeometry,
  gradientGeometry,
  radialFocalOffset,
  shownGradientStops,
  transformGradientGeometry,
} from '../../../engines/paint/gradient';
import { unbakedLine } from '../../baked-document';
import { type Markup, type SvgPaintWriter, svgPaintWriters } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

/**
 * The space of a painted shape: true for document coordinates moved to the origin, else that of a text or a
 * part of it.
 */
export type PaintSpace = boolean | Matrix;

export interface PaintOptions {
  mapped?: PaintSpace;
}

const UNIT_SQUARE = { x: 0, y: 0, w: 1, h: 1 };

export function fillAttrs(
  writer: SvgFileWriter,
  node: Node,
  paint: Paint | null | undefined,
  { mapped = true }: PaintOptions = {},
): Markup {
  const value = paintValue(writer, node, paint, mapped);
  const visible = opacityOf(paint);
  if (writer.minify && value === '#000' && visible >= 1) return '';
  return ` fill="${value}"${value !== 'none' && visible < 1 ? ` fill-opacity="${writer.share(visible)}"` : ''}`;
}

export function strokeAttrs(
  writer: SvgFileWriter,
  node: Node,
  { widthScale = 1, mapped = true }: PaintOptions & { widthScale?: number } = {},
): Markup {
  const { stroke, strokeWidth = 0, strokeCap, strokeJoin = 'miter', miterLimit = 10 } = node;
  if (!stroke || !(strokeWidth > 0)) return '';
  const value = paintValue(writer, node, stroke, mapped);
  if (value === 'none') return '';
  const visible = opacityOf(stroke);
  const width = strokeWidth * widthScale;
  let attributes = ` stroke="${value}"`;
  if (visible < 1) attributes += ` stroke-opacity="${writer.share(visible)}"`;
  if (Math.abs(width - 1) > 1e-9) attributes += ` stroke-width="${writer.n(width)}"`;
  if (strokeCap && strokeCap !== 'butt') attributes += ` stroke-linecap="${strokeCap}"`;
  if (strokeJoin !== 'miter') attributes += ` stroke-linejoin="${strokeJoin}"`;
  else if (miterLimit !== 4) attributes += ` stroke-miterlimit="${writer.n(miterLimit)}"`;
  const pattern = node.dash?.length ? dashPatternOf(unbakedLine(node)) : null;
  if (pattern?.dash.some(length => length > 0)) {
    const lengths = writtenDashes(pattern.dash, strokeCap).map(length => writer.n(length));
    attributes += ` stroke-dasharray="${lengths.join(writer.minify ? ',' : ' ')}"`;
    if (pattern.offset) attributes += ` stroke-dashoffset="${writer.n(pattern.offset)}"`;
  }
  return attributes;
}

function opacityOf(paint: Paint | null | undefined): number {
  return paint?.type === 'solid' ? (paint.opacity ?? 1) : 1;
}

function paintValue(
  writer: SvgFileWriter,
  node: Node,
  paint: Paint | null | undefined,
  mapped: PaintSpace,
): string {
  if (!paint) return 'none';
  if (paint.type === 'solid')
    return paint.pageColor === paint.color ? 'currentColor' : writer.color(paint.color);
  const id =
    paint.type === 'linear' || paint.type === 'radial'
      ? gradientDef(writer, node, paint, mapped)
      : (svgPaintWriters[paint.type] as SvgPaintWriter | undefined)?.(writer, paint, node, mapped);
  return id ? `url(#${id})` : 'none';
}

function gradientDef(writer: SvgFileWriter, node: Node, paint: GradientPaint, mapped: PaintSpace): string {
  const bounds = sharedBounds(writer.doc, node, 'geometric') ?? UNIT_SQUARE;
  const placed = gradientGeometry(paint, bounds);
  const { x1, y1, x2, y2, r } = inSpace(writer, node, placed, mapped);
  const geometry = { x1, y1, x2, y2, r };
  const units = ' gradientUnits="userSpaceOnUse"';
  const [name, place] =
    paint.type === 'linear'
      ? ['linearGradient', `${coordinates(writer, { x1, y1, x2, y2 })}${units}`]
      : needsFrame(paint, node, mapped === true ? null : spaceOf(node, mapped || null))
        ? ['radialGradient', ellipse(writer, paint, bounds, node, mapped)]
        : ['radialGradient', `${circle(writer, paint, geometry)}${units}`];
  const stops = shownGradientStops(paint.stops).map(({ offset, color, opacity }) => {
    const transparency = opacity < 1 ? ` stop-opacity="${writer.share(opacity)}"` : '';
    return `${writer.nl(3)}<stop offset="${writer.share(clamp(offset, 0, 1), 4)}" stop-color="${writer.color(color)}"${transparency}/>`;
  });
  return writer.def(
    'g',
    id => `${writer.nl(2)}<${name} id="${id}"${place}>${stops.join('')}${writer.nl(2)}</${name}>`,
  );
}

/** Returns the transform of a gradient in the space that its shape is written in. */
function inSpace(
  { ox, oy }: SvgFileWriter,
  node: Node,
  geometry: GradientGeometry,
  mapped: PaintSpace,
): GradientGeometry {
  if (mapped === true) {
    const { x1, y1, x2, y2, r } = geometry;
    return { x1: x1 - ox, y1: y1 - oy, x2: x2 - ox, y2: y2 - oy, r };
  }
  return transformGradientGeometry(geometry, spaceOf(node, mapped || null));
}

function circle(writer: SvgFileWriter, paint: RadialPaint, geometry: GradientGeometry): Markup {
  const { x1: cx, y1: cy } = geometry;
  const focal = radialFocalOffset(paint, geometry, 1);
  const focus = paint.focal ? coordinates(writer, { fx: cx + focal.x, fy: cy + focal.y }) : '';
  const start = focal.r > 0 ? coordinates(writer, { fr: focal.r }) : '';
  return `${coordinates(writer, { cx, cy, r: Math.max(geometry.r, 0.0001) })}${focus}${start}`;
}

/** Returns the transform of a radial gradient's ellipse from a circle around the origin. */
function ellipse(
  writer: SvgFileWriter,
  paint: RadialPaint,
  bounds: Rect,
  node: Node,
  mapped: PaintSpace,
): Markup {
  const { frame, r } = ellipseFrame(paint, bounds);
  const [fx, fy] = paint.focal ?? [0, 0];
  const focus = fx || fy ? coordinates(writer, { fx: fx * r, fy: fy * r }) : '';
  const start = (paint.focalRadius ?? 0) > 0 ? coordinates(writer, { fr: paint.focalRadius! * r }) : '';
  const place =
    mapped === true ? writer.matrixAttr(frame) : writer.transformAttr(inSpaceOf(node, frame, mapped || null));
  return (
    ` cx="0" cy="0"${coordinates(writer, { r: Math.max(r, 0.0001) })}${focus}${start} gradientUnits="userSpaceOnUse"` +
    place.replace(' transform=', ' gradientTransform=')
  );
}

function coordinates(writer: SvgFileWriter, values: Record<string, number>): Markup {
  return Object.entries(values)
    .map(([name, value]) => ` ${name}="${writer.n(value)}"`)
    .join('');
}
