import type { TextNode } from '../../../core/document/node';
import { hasInHandle, hasOutHandle } from '../../../core/geometry/curves';
import { applyMatrix } from '../../../core/geometry/matrix';
import type { Anchor, Point, Rect, Subpath } from '../../../core/geometry/types';
import { layoutText } from '../../../engines/type/layout/layout';
import { colorToInt24, nearestAci, transparencyOf } from '../colors';
import { CAPITALS, UPSIDE_DOWN } from '../convert/text-nodes';
import { type DxfFont, dxfStyleOf } from '../fonts';
import { type DxfInk, inkOf, type ShapeItem } from './collect-items';
import { polygonOf, startingApart } from './flat-lines';
import { LineTypes } from './line-types';
import { DxfLineWriter } from './line-writer';
import { lineweightCode } from './lineweights';
import { textPieces } from './text-pieces';

export interface EntityWriting {
  /** The exported area, whose bottom left corner becomes the origin. */
  rect: Rect;
  /** Drawing units per point. */
  scale: number;
  r12: boolean;
  curves: 'splines' | 'polylines';
  /** Writes filled areas as hatches, not only as outlines. */
  fills: boolean;
}

/** The style of an object. */
interface Pen {
  layer: string;
  ink: DxfInk;
  /** A lineweight; absent means the default. */
  weight?: number;
  lineType?: string;
}

type Place = [x: number, y: number];

/** Writes the objects of a drawing. */
export class DxfEntityWriter extends DxfLineWriter {
  readonly lineTypes = new LineTypes();
  /** Font files by the names of their text styles. Other programs use the files. */
  readonly textStyles = new Map<string, string>();
  readonly writing: EntityWriting;
  /** The handles of model space, which contains all objects, and of paper space, which is empty. */
  readonly owner: string;
  readonly paper: string;

  constructor(writing: EntityWriting) {
    super(writing.r12);
    this.writing = writing;
    this.owner = this.h();
    this.paper = this.h();
  }

  /** Converts a document point to drawing coordinates. */
  at({ x, y }: Point): Place {
    const { rect, scale } = this.writing;
    return [(x - rect.x) * scale, (rect.y + rect.h - y) * scale];
  }

  writeEntityHead(type: string, { layer, ink, weight, lineType }: Pen, subclass?: string): void {
    const { color, opacity } = ink;
    this.pair(0, type);
    if (!this.r12) this.pairs(5, this.h(), 330, this.owner, 100, 'AcDbEntity');
    this.pair(8, layer);
    if (lineType) this.pair(6, lineType);
    this.pair(62, nearestAci(color));
    if (this.r12) return;
    this.pair(420, colorToInt24(color));
    if (opacity < 1) this.pair(440, transparencyOf(opacity));
    if (weight !== undefined) this.pair(370, weight);
    if (subclass) this.pair(100, subclass);
  }

  writeShape(item: ShapeItem): void {
    const { subpaths, lines, fill, stroke, strokeWidth, dash } = item;
    const layer = item.layer.name;
    const { fills, scale } = this.writing;
    if (fill && fills) this.writeDxfSolidHatch(subpaths, { layer, ink: fill });
    if (stroke) {
      const lineType = this.lineTypes.nameOf(dash, scale);
      const pen = { layer, ink: stroke, weight: lineweightCode(strokeWidth), lineType };
      for (const line of lines) this.writeDxfSubpath(line, pen);
    } else if (fill && !fills)
      for (const outline of subpaths) this.writeDxfSubpath(outline, { layer, ink: fill, weight: -1 });
  }

  writeDxfSubpath({ anchors, closed }: Subpath, pen: Pen): void {
    if (anchors.length < 2) return;
    const round = this.r12 ? null : ellipseOf(anchors, closed);
    if (round) this.writeEllipse(round, pen);
    else if (!anchors.some(anchor => hasInHandle(anchor) || hasOutHandle(anchor)))
      this.writePoints(anchors, closed, pen);
    else if (this.r12 || this.writing.curves === 'polylines')
      this.writePoints(polygonOf(anchors, closed), closed, pen);
    else this.writeSpline(anchors, closed, pen);
  }

  private writePoints(points: readonly Point[], closed: boolean, pen: Pen): void {
    // The curve is too small to be written.
    if (points.length < 2) return;
    if (points.length > 2 || closed) {
      this.writeDxfPolyline(
        points.map(point => this.at(point)),
        closed,
        pen,
      );
      return;
    }
    this.writeEntityHead('LINE', pen, 'AcDbLine');
    this.point(10, this.at(points[0]));
    this.point(11, this.at(points[1]));
  }

  writeDxfPolyline(points: readonly Place[], closed: boolean, pen: Pen): void {
    // The flag 128 continues dashes around corners instead of restarting them.
    const flags = (closed ? 1 : 0) + (pen.lineType ? 128 : 0);
    if (!this.r12) {
      this.writeEntityHead('LWPOLYLINE', pen, 'AcDbPolyline');
      this.pairs(90, points.length, 70, flags, 43, 0);
      for (const [x, y] of points) this.pairs(10, x, 20, y);
      return;
    }
    this.writeEntityHead('POLYLINE', pen);
    this.pair(66, 1);
    this.point(10, [0, 0]);
    this.pair(70, flags);
    for (const point of points) {
      this.pairs(0, 'VERTEX', 8, pen.layer);
      this.point(10, point);
    }
    this.pairs(0, 'SEQEND', 8, pen.layer);
  }

  private writeEllipse({ center, u, v, ru, rv }: RoundOutline, pen: Pen): void {
    const { scale } = this.writing;
    const [longer, shorter] = ru >= rv ? [ru, rv] : [rv, ru];
    if (longer - shorter <= 1e-6 * longer) {
      this.writeEntityHead('CIRCLE', pen, 'AcDbCircle');
      this.point(10, this.at(center));
      this.pair(40, longer * scale);
      return;
    }
    const axis = ru >= rv ? u : v;
    this.writeEntityHead('ELLIPSE', pen, 'AcDbEllipse');
    this.point(10, this.at(center));
    this.point(11, [axis.x * scale, -axis.y * scale]);
    // Written with all digits, since a rounded end would leave the ellipse open.
    this.pairs(210, 0, 220, 0, 230, 1, 40, String(shorter / longer), 41, 0, 42, String(2 * Math.PI));
  }

  /** Writes cubic segments as a spline with a knot at each anchor. */
  private writeSpline(anchors: readonly Anchor[], closed: boolean, pen: Pen): void {
    const count = closed ? anchors.length : anchors.length - 1;
    const controls = [this.at(anchors[0])];
    for (let i = 0; i < count; i++) {
      const [from, to] = [anchors[i], anchors[(i + 1) % anchors.length]];
      controls.push(this.at({ x: from.ox, y: from.oy }), this.at({ x: to.ix, y: to.iy }), this.at(to));
    }
    const knots = [0, ...Array.from({ length: 3 * (count + 1) }, (_, i) => Math.floor(i / 3)), count];
    this.writeEntityHead('SPLINE', pen, 'AcDbSpline');
    // Closed splines aren't marked as closed, since some programs would then replace their knots. The last
    // point equals the first.
    this.pairs(210, 0, 220, 0, 230, 1, 70, 8, 71, 3);
    this.pairs(72, knots.length, 73, controls.length, 74, 0, 42, 1e-6, 43, 1e-6);
    for (const knot of knots) this.pair(40, knot);
    for (const control of controls) this.point(10, control);
  }

  writeDxfSolidHatch(subpaths: readonly Subpath[], pen: Pen): void {
    const boundaries = subpaths
      .map(({ anchors }) => startingApart(polygonOf(anchors, true)))
      .filter(({ length }) => length > 2);
    if (!boundaries.length) return;
    this.writeEntityHead('HATCH', pen, 'AcDbHatch');
    this.point(10, [0, 0]);
    this.pairs(210, 0, 220, 0, 230, 1, 2, 'SOLID', 70, 1, 71, 0, 91, boundaries.length);
    for (const points of boundaries) {
      this.pairs(92, 3, 72, 0, 73, 1, 93, points.length);
      for (const point of points) {
        const [x, y] = this.at(point);
        this.pairs(10, x, 20, y);
      }
      this.pair(97, 0);
    }
    this.pairs(75, 0, 76, 1, 98, 0);
  }

  /** Writes each line of a text, split where its style changes. */
  writeDxfText(node: TextNode, layer: string, opacity: number): void {
    const { transform } = node;
    const area = transform[0] * transform[3] - transform[1] * transform[2];
    for (const { text, place, direction, style, size } of textPieces(layoutText(node))) {
      const [from, to] = [place, { x: place.x + direction.x, y: place.y + direction.y }].map(({ x, y }) =>
        applyMatrix(transform, x, y),
      );
      const rotation = (-Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI;
      // For stretched text, the height is measured perpendicular to the baseline, and the rest becomes the
      // width factor.
      const along = Math.hypot(to.x - from.x, to.y - from.y) / Math.hypot(direction.x, direction.y) || 1;
      const up = Math.abs(area) / along || 1;
      const height = (size * up * style.verticalScale) / 100;
      const wider = ((along / up) * style.horizontalScale) / style.verticalScale;
      const ink = inkOf(style.fill, opacity) ?? inkOf(style.stroke, opacity) ?? { color: '#000000', opacity };
      this.writeEntityHead('TEXT', { layer, ink }, 'AcDbText');
      this.point(10, this.at(from));
      this.pairs(40, height * this.writing.scale * CAPITALS, 1, escapedText(text));
      if (Math.abs(rotation) > 1e-6) this.pair(50, rotation);
      if (area < 0) this.pair(71, UPSIDE_DOWN);
      if (Math.abs(wider - 1) > 1e-6) this.pair(41, wider);
      this.pair(7, this.textStyleOf(style));
      if (!this.r12) this.pair(100, 'AcDbText');
    }
  }

  /**
   * Returns the name of a text style. Release 12 files only have one, since their names can't contain those
   * of fonts.
   */
  private textStyleOf(font: DxfFont): string {
    if (this.r12) return 'STANDARD';
    const { name, file } = dxfStyleOf(font);
    this.textStyles.set(name, file);
    return name;
  }
}

/** Escapes characters that would be read as formatting codes. */
function escapedText(text: string): string {
  return text
    .replace(/[\r\n\u2028\u2029]+/g, ' ')
    .replace(/\^/g, '^ ')
    .replace(/%(?=%)/g, '%%%')
    .replace(/\\(?=U\+[\da-f]{4})/gi, '\\U+005C');
}

interface RoundOutline {
  center: Point;
  /** The vectors from the center to the first and second anchor, with their lengths. */
  u: Point;
  v: Point;
  ru: number;
  rv: number;
}

/** Returns the ellipse that four or eight anchors form; null for any other outline. */
function ellipseOf(anchors: readonly Anchor[], closed: boolean): RoundOutline | null {
  const { length } = anchors;
  if (!closed || (length !== 4 && length !== 8)) return null;
  const mean = (key: 'x' | 'y') => anchors.reduce((sum, anchor) => sum + anchor[key], 0) / length;
  const center = { x: mean('x'), y: mean('y') };
  const [u, v] = [anchors[0], anchors[length / 4]].map(({ x, y }) => ({ x: x - center.x, y: y - center.y }));
  const [ru, rv] = [Math.hypot(u.x, u.y), Math.hypot(v.x, v.y)];
  const longer = Math.max(ru, rv);
  const near = 0.001 * longer;
  if (Math.min(ru, rv) <= 1e-9 || Math.abs(u.x * v.x + u.y * v.y) > near * longer) return null;
  const step = (2 * Math.PI) / length;
  const reach = (4 / 3) * Math.tan(step / 4);
  const isRound = anchors.every(({ x, y, ix, iy, ox, oy }, i) => {
    const [cos, sin] = [Math.cos(i * step), Math.sin(i * step)];
    const on = { x: center.x + cos * u.x + sin * v.x, y: center.y + cos * u.y + sin * v.y };
    const along = { x: reach * (cos * v.x - sin * u.x), y: reach * (cos * v.y - sin * u.y) };
    return (
      Math.hypot(x - on.x, y - on.y) <= near &&
      Math.hypot(ox - x - along.x, oy - y - along.y) <= 4 * near &&
      Math.hypot(ix - x + along.x, iy - y + along.y) <= 4 * near
    );
  });
  return isRound ? { center, u, v, ru, rv } : null;
}
