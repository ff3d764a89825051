import { sharedBounds } from '../../../core/bounds/node-bounds';
import { inflateRect } from '../../../core/bounds/rects';
import type { CompoundNode, Node, PathNode } from '../../../core/document/node';
import type { GradientPaint, Paint } from '../../../core/document/paint-types';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Subpath } from '../../../core/geometry/types';
import { rawSubpaths } from '../../../core/live/path-effects';
import { isOpaquePaint } from '../../../core/render/paint-style';
import { nodeArrowheadPaths, strokeAnchorsOf } from '../../../paint/model/arrowheads';
import { isGradientPaint } from '../../../paint/model/gradient';
import { unbaked } from '../../baked-document';
import type { Look, PaintContext } from './paint-context';
import { matrixOps, matrixText, pathOps, rectOps, strokeState } from './path-operators';
import type { PdfFilePainter } from './pdf-file-painter';
import { freeformFillOps, freeformOps } from './write-freeform';
import { gradientAlpha, shadeOps, shadingFor } from './write-gradients';
import { shadingMask } from './write-masks';

/** A shape and what it is painted with. */
export interface PaintedShape {
  subpaths: readonly Subpath[];
  fill: Paint | null | undefined;
  stroke: Paint | null | undefined;
  evenOdd?: boolean;
  align?: 'center' | 'inside' | 'outside';
  /** The line to stroke instead of the outline. */
  line?: readonly Subpath[];
  /** Outlines that complete the stroke. */
  arrowheads?: readonly Subpath[];
}

/** Writes a path or compound path with its fill, stroke and arrowheads. */
export function writePath(
  painter: PdfFilePainter,
  context: PaintContext,
  node: PathNode | CompoundNode,
  look: Look,
): void {
  const subpaths = rawSubpaths(painter.doc, node);
  const hasSides = node.type === 'compound' || node.closed;
  const drawn = node.arrowStart || node.arrowEnd ? unbaked(node) : null;
  const line = drawn && strokeAnchorsOf(drawn);
  paintShape(painter, context, node, look, {
    subpaths,
    fill: node.fill,
    stroke: node.strokeWidth > 0 ? node.stroke : null,
    evenOdd: node.type === 'compound' && node.fillRule === 'evenodd',
    align: hasSides ? node.strokeAlign : 'center',
    arrowheads: drawn ? nodeArrowheadPaths(drawn) : [],
    line:
      line && drawn.type === 'path' && line !== drawn.anchors
        ? [{ anchors: line, closed: false }]
        : undefined,
  });
}

/** Fills and strokes a shape in the style of a node, whose bounds gradients are measured by. */
export function paintShape(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
  { opacity, blendMode }: Look,
  shape: PaintedShape,
): void {
  const path = pathOps(shape.subpaths);
  const fill = visiblePaint(shape.fill);
  const stroke = visiblePaint(shape.stroke);
  if (!path || (!fill && !stroke)) return;
  const { ops } = context;
  const fillOpacity = fill ? opacity * paintAlpha(fill) : 1;
  const strokeOpacity = stroke ? opacity * paintAlpha(stroke) : 1;
  const state = painter.extGState(fillOpacity, strokeOpacity, blendMode, node);
  ops.push('q\n');
  painter.use(context, state);
  const pen: Pen = { painter, context, node, shape, path, opacity };
  const sided = shape.align === 'inside' || shape.align === 'outside';
  // Viewers don't agree on what lies beneath a transparent stroke that is painted together with its fill.
  if (fill?.type === 'solid' && stroke?.type === 'solid' && !sided && !shape.line && state === null) {
    const { colors } = painter;
    ops.push(colors.ops(context.res, fill), strokeState(node), colors.ops(context.res, stroke, true));
    ops.push(path, shape.evenOdd ? 'B*\n' : 'B\n');
  } else if (stroke && shape.align === 'outside' && state === null && isOpaquePaint(fill)) {
    // The fill covers the inner half, exactly to the edge.
    strokeOutline(pen, stroke, path, 2);
    fillOutline(pen, fill!);
  } else {
    if (fill) fillOutline(pen, fill);
    if (stroke) strokeOnSide(pen, stroke);
  }
  if (stroke && shape.arrowheads?.length) {
    painter.use(context, painter.extGState(strokeOpacity, strokeOpacity, blendMode, node));
    fillOutline(
      { ...pen, path: pathOps(shape.arrowheads), shape: { ...shape, evenOdd: false } },
      stroke,
      false,
    );
  }
  ops.push('Q\n');
}

/** What is needed to paint one shape. */
interface Pen {
  painter: PdfFilePainter;
  context: PaintContext;
  node: Node;
  shape: PaintedShape;
  path: string;
  opacity: number;
}

function fillOutline(pen: Pen, paint: Paint, isFill = true): void {
  const { painter, context, node, shape, path } = pen;
  const { ops, res } = context;
  const rule = shape.evenOdd ? '*' : '';
  if (paint.type === 'solid') ops.push(painter.colors.ops(res, paint), `${path}f${rule}\n`);
  else if (isGradientPaint(paint)) {
    ops.push('q\n');
    fade(pen, paint, isFill);
    ops.push(`${path}W${rule} n\n`);
    if (isFill) ops.push(shadeOps(painter, context, paint, node));
    else {
      const { object } = shadingFor(painter, paint, node, false);
      ops.push(`/${res.name(res.shading, 'Sh', object)} sh\n`);
    }
    ops.push('Q\n');
  } else if (paint.type === 'freeform') {
    const picture = freeformFillOps(painter, context, paint, node);
    if (picture) ops.push(`q\n${path}W${rule} n\n${picture}Q\n`);
  }
}

function strokeOnSide(pen: Pen, paint: Paint): void {
  const { painter, context, node, shape, path } = pen;
  const { ops } = context;
  const { align, evenOdd, line } = shape;
  if (align !== 'inside' && align !== 'outside') {
    strokeOutline(pen, paint, line ? pathOps(line) : path, 1);
    return;
  }
  ops.push('q\n');
  if (align === 'inside') ops.push(`${path}W${evenOdd ? '*' : ''} n\n`);
  else {
    const bounds = sharedBounds(painter.doc, node, 'painted');
    const around = bounds && inflateRect(bounds, 4 * (node.strokeWidth ?? 1) + 10);
    ops.push(`${around ? rectOps(around) : ''}${path}W* n\n`);
  }
  strokeOutline(pen, paint, path, 2);
  ops.push('Q\n');
}

function strokeOutline(pen: Pen, paint: Paint, path: string, widthFactor: number): void {
  const { painter, context, node } = pen;
  const { ops } = context;
  const fades = isGradientPaint(paint) && gradientAlpha(paint) === null;
  if (fades) {
    ops.push('q\n');
    fade(pen, paint, false);
  }
  ops.push(strokeState(node, widthFactor), plainPaintOps(painter, context, paint, node, true), `${path}S\n`);
  if (fades) ops.push('Q\n');
}

/** Operators that choose a paint for lines, or for what can't be a clip. */
export function plainPaintOps(
  painter: PdfFilePainter,
  context: PaintContext,
  paint: Paint,
  node: Node,
  stroking: boolean,
): string {
  const { res } = context;
  if (paint.type === 'solid') return painter.colors.ops(res, paint, stroking);
  if (paint.type === 'freeform') return freeformOps(painter, context, paint, node, stroking);
  if (!isGradientPaint(paint)) return painter.colors.ops(res, '#000000', stroking);
  const { object, frame } = shadingFor(painter, paint, node, false);
  const matrix = frame ? multiplyMatrix(context.patternBase, frame) : context.patternBase;
  const pattern = painter.shared(
    `<< /Type /Pattern /PatternType 2 /Shading ${object} 0 R /Matrix [${matrixText(matrix)}] >>`,
  );
  const name = res.name(res.pattern, 'P', pattern);
  return stroking ? `/Pattern CS /${name} SCN\n` : `/Pattern cs /${name} scn\n`;
}

/** Makes what follows as transparent as a gradient is at each place, where that isn't the same everywhere. */
function fade(pen: Pen, paint: GradientPaint, isFill: boolean): void {
  const { painter, context, node, opacity } = pen;
  if (gradientAlpha(paint) !== null || painter.options.pdfx === 'x1a') return;
  const bounds = sharedBounds(painter.doc, node, 'painted') ?? context.cull;
  const { object, frame } = shadingFor(painter, paint, node, isFill, true);
  const place = frame ? matrixOps(frame) : '';
  const mask = shadingMask(painter, object, { bounds, place, opacity });
  painter.use(context, painter.shared(`<< /Type /ExtGState /ca 1 /CA 1 ${mask} >>`));
}

/** The opacity that a paint has everywhere. */
export function paintAlpha(paint: Paint): number {
  if (paint.type === 'solid') return paint.opacity ?? 1;
  return isGradientPaint(paint) ? (gradientAlpha(paint) ?? 1) : 1;
}

function visiblePaint(paint: Paint | null | undefined): Paint | null {
  if (!paint || (isGradientPaint(paint) && !paint.stops.length)) return null;
  return paint;
}
