import { clamp } from '../../../base/numbers';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import type { Node } from '../../../core/document/node';
import type { GradientPaint } from '../../../core/document/paint-types';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { ellipseFrame, isElliptical } from '../../../core/render/elliptical-gradient';
import { mixColors } from '../../../engines/paint/color';
import {
  type ExpandedStop,
  expandedGradientStops,
  gradientGeometry,
  radialFocalOffset,
  shownGradientStops,
} from '../../../engines/paint/gradient';
import { namedInks } from '../../../engines/paint/named-inks';
import { formatPdfNumber as f } from '../../../engines/pdf/objects/pdf-syntax';
import { inkGradient } from './gradient-inks';
import type { PaintContext } from './paint-context';
import { matrixOps } from './path-operators';
import type { PdfFilePainter } from './pdf-file-painter';

const UNIT_SQUARE: Rect = { x: 0, y: 0, w: 1, h: 1 };
/** The distance between stops at the same offset, since each part of a function needs a length. */
const STEP = 0.0001;

export interface Shading {
  object: number;
  /** Maps the gradient's space to the document's. Only ellipses have one. */
  frame: Matrix | null;
}

/** Returns the opacity of a gradient; null if it varies. */
export function gradientAlpha({ stops }: GradientPaint): number | null {
  const opacity = stops[0]?.opacity ?? 1;
  return stops.every(stop => Math.abs((stop.opacity ?? 1) - opacity) < 0.002) ? opacity : null;
}

/** What a gradient is drawn for: its colors, which may overprint, or its opacity. */
export type ShadingUse = 'colors' | 'overprintingColors' | 'opacity';

/** Returns the use of the gradient for a fill or stroke. */
export function colorsOver({ overprintFill, overprintStroke }: Node, stroking: boolean): ShadingUse {
  return (stroking ? overprintStroke : overprintFill) ? 'overprintingColors' : 'colors';
}

/** Returns operators that paint a gradient inside the current clip. */
export function shadeOps(
  painter: PdfFilePainter,
  { res }: PaintContext,
  paint: GradientPaint,
  node: Node,
  use: ShadingUse,
): string {
  const { object, frame } = shadingFor(painter, paint, node, use);
  const placed = frame ? matrixOps(frame) : '';
  return `${placed}/${res.name(res.shading, 'Sh', object)} sh\n`;
}

/** Creates the shading for a gradient on an object. Opacities are written as shades of gray. */
export function shadingFor(
  painter: PdfFilePainter,
  paint: GradientPaint,
  node: Node,
  use: ShadingUse,
): Shading {
  const bounds = sharedBounds(painter.doc, node, 'geometric') ?? UNIT_SQUARE;
  const { coordinates, frame } = placeOf(paint, bounds);
  const opacities = use === 'opacity';
  const inks = opacities ? null : inkGradient(painter, paint, use === 'overprintingColors');
  const space = opacities ? '/DeviceGray' : (inks?.space ?? painter.colors.spaceRef);
  const colorOf = opacities
    ? ({ opacity }: ExpandedStop) => f(opacity)
    : ({ color, cmyk }: ExpandedStop) => painter.colors.text({ color, cmyk });
  const ways = inks
    ? stopFunction(inks.stops, ({ amounts }) => amounts.map(amount => f(amount)).join(' '))
    : stopFunction(
        (painter.colors.isCmyk ? expandedGradientStops : shownGradientStops)(paint.stops),
        colorOf,
        opacities ? undefined : convertedWays(painter),
      );
  const body =
    `<< /ShadingType ${paint.type === 'radial' ? 3 : 2} /ColorSpace ${space}` +
    ` /Coords [${coordinates.map(value => f(value)).join(' ')}]` +
    ` /Function ${ways} /Extend [true true] >>`;
  return { object: painter.shared(body), frame };
}

function placeOf(paint: GradientPaint, bounds: Rect): { coordinates: number[]; frame: Matrix | null } {
  const geometry = gradientGeometry(paint, bounds);
  const { x1, y1, x2, y2 } = geometry;
  if (paint.type === 'linear') return { coordinates: [x1, y1, x2, y2], frame: null };
  const radius = Math.max(geometry.r, STEP);
  if (!isElliptical(paint)) {
    const focal = radialFocalOffset(paint, geometry, 1);
    return { coordinates: [x1 + focal.x, y1 + focal.y, focal.r, x1, y1, radius], frame: null };
  }
  const { frame, r } = ellipseFrame(paint, bounds);
  const [fx, fy] = paint.focal ?? [0, 0];
  return { coordinates: [fx * r, fy * r, Math.max(0, (paint.focalRadius ?? 0) * r), 0, 0, radius], frame };
}

/** Returns a function for the colors between two stops; null if they are interpolated linearly. */
type WayBetween<S> = (from: S, to: S) => string | null;

/**
 * Returns a function from 0 to 1 for the colors of all stops. Colors between two stops are interpolated
 * linearly unless `wayBetween` returns a function.
 */
function stopFunction<S extends { offset: number }>(
  stops: readonly S[],
  colorOf: (stop: S) => string,
  wayBetween: WayBetween<S> = () => null,
): string {
  const sorted = stops.map(stop => ({ offset: clamp(stop.offset, 0, 1), color: colorOf(stop), stop }));
  sorted.sort((a, b) => a.offset - b.offset);
  if (!sorted.length) return '<< /FunctionType 2 /Domain [0 1] /C0 [0] /C1 [0] /N 1 >>';
  if (sorted[0].offset > 0) sorted.unshift({ ...sorted[0], offset: 0 });
  if (sorted.at(-1)!.offset < 1 || sorted.length === 1) sorted.push({ ...sorted.at(-1)!, offset: 1 });
  const offsets = risingOffsets(sorted.map(({ offset }) => offset));
  const parts = sorted
    .slice(1)
    .map(
      ({ color, stop }, i) =>
        wayBetween(sorted[i].stop, stop) ??
        `<< /FunctionType 2 /Domain [0 1] /C0 [${sorted[i].color}] /C1 [${color}] /N 1 >>`,
    );
  if (parts.length === 1) return parts[0];
  const bounds = offsets.slice(1, -1).map(offset => f(offset, 5));
  return (
    `<< /FunctionType 3 /Domain [0 1] /Functions [${parts.join(' ')}] /Bounds [${bounds.join(' ')}]` +
    ` /Encode [${parts.map(() => '0 1').join(' ')}] >>`
  );
}

/** How many colors are converted between two stops. */
const CONVERTED = 17;

const convertedWaysOf = new WeakMap<PdfFilePainter, Map<string, string>>();

/**
 * Blends colors before converting them to inks, like the canvas: halfway between blue and white isn't half of
 * the inks of blue. Colors defined by their inks are blended as inks.
 */
function convertedWays(painter: PdfFilePainter): WayBetween<ExpandedStop> {
  const { colors, w, options } = painter;
  if (!colors.isCmyk || colors.shade) return () => null;
  const known = convertedWaysOf.get(painter) ?? new Map<string, string>();
  convertedWaysOf.set(painter, known);
  return (from, to) => {
    if (from.color === to.color || [from, to].some(stop => namedInks(stop, options.plainBlack))) return null;
    const key = `${from.color} ${to.color}`;
    let way = known.get(key);
    if (way === undefined) {
      const samples = Array.from({ length: CONVERTED }, (_, i) =>
        colors.colorValues(mixColors(from.color, to.color, i / (CONVERTED - 1))),
      );
      const bytes = Uint8Array.from(samples.flat().flatMap(value => twoBytes(clamp(value, 0, 1))));
      const entries = `/Domain [0 1] /Range [0 1 0 1 0 1 0 1] /Size [${CONVERTED}] /BitsPerSample 16`;
      known.set(key, (way = `${w.addStream(`/FunctionType 0 ${entries}`, bytes)} 0 R`));
    }
    return way;
  };
}

function twoBytes(share: number): [number, number] {
  const value = Math.round(share * 0xffff);
  return [value >> 8, value & 0xff];
}

/** Separates equal offsets, to the left if there is no room before 1. */
function risingOffsets(offsets: readonly number[]): number[] {
  const rising = [...offsets];
  for (let i = 1; i < rising.length; i++) rising[i] = Math.max(rising[i], rising[i - 1] + STEP);
  rising[rising.length - 1] = Math.min(1, rising[rising.length - 1]);
  for (let i = rising.length - 2; i > 0; i--) rising[i] = Math.min(rising[i], rising[i + 1] - STEP);
  return rising;
}
