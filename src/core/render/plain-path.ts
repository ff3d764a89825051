import { sharedBounds } from '../bounds/node-bounds';
import type { DocumentView } from '../document/document-view';
import type { CompoundNode, Node, PathNode } from '../document/node';
import type { Paint } from '../document/paint-types';
import type { Rect } from '../geometry/types';
import { liveGeneratorOf } from '../live/live-kinds';
import { hasPathEffects } from '../live/path-effects';
import { hasBlendMode } from './blend-modes';
import { isElliptical } from './elliptical-gradient';
import { fillRuleOf, nodePath } from './node-path';
import { ObjectSheet } from './object-sheet';
import { type CanvasStyle, resolvePaint } from './paint-style';
import { activeRasterEffects } from './raster-effects';
import { blendsSeveralPaints } from './several-paints';
import { strokePieces } from './stroke-pieces';

/** Line settings shared by many strokes. */
interface StrokePen {
  cap: CanvasLineCap;
  join: CanvasLineJoin;
  miterLimit: number;
  dash: number[];
  dashOffset: number;
}

/**
 * Everything needed to draw a plain path, computed once for each record. Most artwork consists of such paths,
 * so drawing thousands must take hardly longer than the fills and strokes themselves.
 */
export interface PlainPath {
  path: Path2D;
  fill: CanvasStyle | null;
  fillRule: CanvasFillRule;
  stroke: CanvasStyle | null;
  /** Pieces in which a long line may be stroked on screen, one after another. */
  pieces: Path2D[] | null;
  width: number;
  pen: StrokePen;
  alpha: number;
  /** Bounds of the path if its fill and stroke must be composited before they are drawn. */
  box: Rect | null;
  /** Returns styles that depend on the view, such as those of patterns. They are computed in each pass. */
  late: ((context: CanvasRenderingContext2D, key: 'fill' | 'stroke') => CanvasStyle | null) | null;
}

/** Whether a path or compound path can be drawn without effects, masks and hooks of features. */
export function isPlainPath(node: Node): node is PathNode | CompoundNode {
  return (
    (node.type === 'path' || node.type === 'compound') &&
    (!node.strokeAlign || node.strokeAlign === 'center' || (node.type === 'path' && !node.closed)) &&
    !node.arrowStart &&
    !node.arrowEnd &&
    !node.dashAlign &&
    !node.opacityMask &&
    !node.overprintFill &&
    !node.overprintStroke &&
    !hasBlendMode(node) &&
    isPlainPaint(node.fill) &&
    isPlainPaint(node.stroke) &&
    !liveGeneratorOf(node) &&
    !activeRasterEffects(node) &&
    !hasPathEffects(node)
  );
}

/** Prepares a plain path for drawing. Returns null for a damaged one, which is left to `paintNode`. */
export function plainPath(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: PathNode | CompoundNode,
): PlainPath | null {
  try {
    return prepared(context, doc, node);
  } catch {
    return null;
  }
}

function prepared(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: PathNode | CompoundNode,
): PlainPath {
  const stroke = node.strokeWidth > 0 ? node.stroke : null;
  const style = (paint: Paint | null) =>
    paint?.type === 'pattern' ? null : resolvePaint(context, doc, node, paint);
  const isLate = node.fill?.type === 'pattern' || stroke?.type === 'pattern';
  const fill = style(node.fill);
  return {
    path: nodePath(doc, node)!,
    fill,
    fillRule: fillRuleOf(node),
    stroke: stroke === node.fill ? fill : style(stroke),
    pieces: strokePieces(node),
    late: isLate
      ? (target, key) => resolvePaint(target, doc, node, key === 'fill' ? node.fill : stroke)
      : null,
    width: node.strokeWidth,
    pen: penOf(node),
    alpha: node.opacity ?? 1,
    box: blendsSeveralPaints(node) ? sharedBounds(doc, node, 'visual') : null,
  };
}

/** Number of objects to search for more that can be composited at once. */
export const UPCOMING = 500;

/** Draws plain paths one by one, changing only the context settings that differ from the previous path. */
export class PlainPathPainter {
  private readonly context: CanvasRenderingContext2D;
  /** Minimum width of lines. */
  private readonly thinnest: number;
  private readonly baseAlpha: number;
  /**
   * Whether long lines may be drawn in pieces. Their smoothed edges are slightly darker where the pieces
   * meet.
   */
  private readonly inPieces: boolean;
  private alpha = 1;
  private pen: StrokePen | null = null;
  private sheet: ObjectSheet<PlainPath> | null = null;

  constructor(context: CanvasRenderingContext2D, thinnest = 0, inPieces = false) {
    this.context = context;
    this.thinnest = thinnest;
    this.baseAlpha = context.globalAlpha;
    this.inPieces =
      inPieces && context.globalAlpha === 1 && context.globalCompositeOperation === 'source-over';
  }

  /** `upcoming` returns this path and those after it, as far as they are prepared and transparent. */
  draw(plain: PlainPath, upcoming: () => Iterable<PlainPath>): void {
    if (plain.alpha !== this.alpha) this.setAlpha(plain.alpha);
    if (!plain.box) {
      this.paint(plain);
      return;
    }
    this.sheet ??= new ObjectSheet(this.context, target => {
      const painter = new PlainPathPainter(target, this.thinnest);
      return each => painter.paint(each);
    });
    this.sheet.draw(plain, upcoming);
  }

  private paint(plain: PlainPath): void {
    const { context } = this;
    const fill = plain.fill ?? plain.late?.(context, 'fill');
    if (fill) {
      context.fillStyle = fill;
      context.fill(plain.path, plain.fillRule);
    }
    const stroke = plain.stroke ?? plain.late?.(context, 'stroke');
    if (!stroke) return;
    if (plain.pen !== this.pen) this.setPen(plain.pen);
    context.strokeStyle = stroke;
    context.lineWidth = Math.max(plain.width, this.thinnest);
    if (plain.pieces && this.inPieces) for (const piece of plain.pieces) context.stroke(piece);
    else context.stroke(plain.path);
  }

  /** Restores the context's alpha before other code draws. That code may change the line settings. */
  pause(): void {
    if (this.alpha !== 1) this.setAlpha(1);
    this.pen = null;
  }

  /** Must be called when everything is drawn. */
  end(): void {
    this.pause();
    this.sheet?.release();
  }

  private setAlpha(alpha: number): void {
    this.alpha = alpha;
    this.context.globalAlpha = this.baseAlpha * alpha;
  }

  private setPen(pen: StrokePen): void {
    const { context } = this;
    this.pen = pen;
    context.lineCap = pen.cap;
    context.lineJoin = pen.join;
    context.miterLimit = pen.miterLimit;
    context.setLineDash(pen.dash);
    context.lineDashOffset = pen.dashOffset;
  }
}

const pens = new Map<string, StrokePen>();
const MOST_PENS = 1000;

/** Returns one record for all strokes with equal line settings, so that they can be compared by identity. */
function penOf({ strokeCap, strokeJoin, miterLimit, dash, dashOffset }: PathNode | CompoundNode): StrokePen {
  const key = `${strokeCap} ${strokeJoin} ${miterLimit} ${dashOffset} ${dash ?? ''}`;
  let pen = pens.get(key);
  if (!pen) {
    if (pens.size >= MOST_PENS) pens.clear();
    pen = {
      cap: strokeCap ?? 'butt',
      join: strokeJoin ?? 'miter',
      miterLimit: miterLimit ?? 10,
      dash: dash ?? [],
      dashOffset: dashOffset ?? 0,
    };
    pens.set(key, pen);
  }
  return pen;
}

function isPlainPaint(paint: Paint | null | undefined): boolean {
  if (!paint || ['solid', 'linear', 'pattern'].includes(paint.type)) return true;
  return paint.type === 'radial' && !isElliptical(paint);
}
