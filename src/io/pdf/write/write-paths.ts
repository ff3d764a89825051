import { sharedBounds } from '../../../core/bounds/node-bounds';
import { inflateRect } from '../../../core/bounds/rects';
import type { BlendMode, CompoundNode, Node, PathNode } from '../../../core/document/node';
import type { GradientPaint, Paint, SolidPaint } from '../../../core/document/paint-types';
import { transformAnchors } from '../../../core/geometry/curves';
import { invertMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../../core/geometry/types';
import { rawSubpaths } from '../../../core/live/path-effects';
import { isOpaquePaint } from '../../../core/render/paint-style';
import { nodeArrowheadPaths, strokeAnchorsOf } from '../../../engines/paint/arrowheads';
import { isGradientPaint } from '../../../engines/paint/gradient';
import { unbakedLine } from '../../baked-document';
import { type PdfCopies, type PdfPaintWriter, pdfPaintWriters } from '../../export-hooks';
import { type OverprintingCopies, overprintingCopies } from './overprinting-patterns';
import type { Look, PaintContext } from './paint-context';
import { matrixOps, matrixText, pathOps, rectOps, strokeState } from './path-operators';
import type { PdfFilePainter } from './pdf-file-painter';
import { colorsOver, gradientAlpha, shadeOps, shadingFor } from './write-gradients';
import { blended, shadingMask } from './write-masks';

/** A shape and its paints. */
export interface PaintedShape {
  subpaths: readonly Subpath[];
  fill: Paint | null | undefined;
  stroke: Paint | null | undefined;
  evenOdd?: boolean;
  strokeAlign?: 'center' | 'inside' | 'outside';
  /** The line to stroke instead of the outline. */
  strokeSubpaths?: readonly Subpath[];
  /** Maps the space in which the stroke has an even width to the document. Absent if both are the same. */
  stretch?: Matrix;
  /** Outlines that belong to the stroke. */
  arrowheads?: readonly Subpath[];
}

/** Writes a path or compound path with its fill, stroke and arrowheads. */
export function writePath(
  painter: PdfFilePainter,
  context: PaintContext,
  node: PathNode | CompoundNode,
  look: Look,
): void | Promise<void> {
  const subpaths = rawSubpaths(painter.doc, node);
  const hasSides = node.type === 'compound' || node.closed;
  const drawn = node.arrowStart || node.arrowEnd ? unbakedLine(node) : null;
  const line = drawn && strokeAnchorsOf(drawn);
  return paintGeometry(painter, context, node, look, {
    subpaths,
    fill: node.fill,
    stroke: node.strokeWidth > 0 ? node.stroke : null,
    evenOdd: node.type === 'compound' && node.fillRule === 'evenodd',
    strokeAlign: hasSides ? node.strokeAlign : 'center',
    arrowheads: drawn ? nodeArrowheadPaths(drawn) : [],
    strokeSubpaths:
      line && drawn.type === 'path' && line !== drawn.anchors
        ? [{ anchors: line, closed: false }]
        : undefined,
  });
}

/** Fills and strokes a shape in the style of a node. Gradients are relative to the node's bounds. */
export function paintGeometry(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
  look: Look,
  shape: PaintedShape,
): void | Promise<void> {
  const path = pathOps(shape.subpaths);
  if (!path) return undefined;
  const paints = [shape.fill, shape.stroke];
  const write = (patterns?: Patterns, copies?: OverprintingCopies) => {
    const shown = (key: 'fill' | 'stroke') =>
      copies?.[key] || isVisible(shape[key], patterns) ? shape[key]! : null;
    const [fill, stroke] = [shown('fill'), shown('stroke')];
    const { opacity, blendMode } = look;
    const paint = (target: PaintContext, fill: Paint | null, stroke: Paint | null, own = look) =>
      new ShapePen({ painter, context: target, node, shape, opacity, patterns, copies }).paint(
        path,
        fill,
        stroke,
        own,
      );
    if (!fades(fill) && !fades(stroke)) {
      if (fill || stroke) paint(context, fill, stroke);
      return;
    }
    const bounds = sharedBounds(painter.doc, node, 'painted') ?? context.cull;
    const plain: Look = { opacity, blendMode: 'normal' };
    if (fill) blended(painter, context, bounds, blendMode, target => paint(target, fill, null, plain));
    if (stroke) blended(painter, context, bounds, blendMode, target => paint(target, null, stroke, plain));
  };
  if (!paints.some(isWrittenElsewhere)) return write();
  return overprintingCopies(painter, node, shape).then(async copies => {
    const others = [copies.fill ? null : shape.fill, copies.stroke ? null : shape.stroke];
    write(await patternsOf(painter, context, node, others), copies);
  });
}

/** The objects of paints that other features write. */
export type Patterns = ReadonlyMap<Paint, number | null>;

/** Lets other features write their paints. */
export async function patternsOf(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
  paints: readonly (Paint | null | undefined)[],
): Promise<Patterns> {
  const patterns = new Map<Paint, number | null>();
  for (const paint of paints.filter(isWrittenElsewhere)) {
    const write = pdfPaintWriters[paint.type] as PdfPaintWriter | undefined;
    patterns.set(paint, (await write?.(painter, context, paint, node)) ?? null);
  }
  return patterns;
}

/** Whether the opacity of a paint varies, so that it needs a mask. */
function fades(paint: Paint | null): boolean {
  return isGradientPaint(paint) && gradientAlpha(paint) === null;
}

function isWrittenElsewhere(paint: Paint | null | undefined): paint is Paint {
  return !!paint && paint.type !== 'solid' && !isGradientPaint(paint);
}

function isVisible(paint: Paint | null | undefined, patterns: Patterns | undefined): paint is Paint {
  if (!paint || (isGradientPaint(paint) && !paint.stops.length)) return false;
  return !isWrittenElsewhere(paint) || typeof patterns?.get(paint) === 'number';
}

interface ShapePenOptions {
  painter: PdfFilePainter;
  context: PaintContext;
  node: Node;
  shape: PaintedShape;
  opacity: number;
  patterns?: Patterns;
  copies?: OverprintingCopies;
}

/** Writes one shape. */
class ShapePen {
  private readonly painter: PdfFilePainter;
  private readonly context: PaintContext;
  private readonly node: Node;
  private readonly shape: PaintedShape;
  private readonly opacity: number;
  private readonly patterns: Patterns | undefined;
  private readonly copies: OverprintingCopies | undefined;

  constructor({ painter, context, node, shape, opacity, patterns, copies }: ShapePenOptions) {
    this.painter = painter;
    this.context = context;
    this.node = node;
    this.shape = shape;
    this.opacity = opacity;
    this.patterns = patterns;
    this.copies = copies;
  }

  paint(path: string, fill: Paint | null | undefined, stroke: Paint | null | undefined, look: Look): void {
    const { painter, context, node, shape } = this;
    const { ops } = context;
    const { opacity, blendMode } = look;
    const isMixed = this.isMixed(fill, stroke, blendMode);
    const strokeOpacity = stroke ? opacity * paintAlpha(stroke) : 1;
    // Some viewers draw the tiles of a stroke with the opacity of fills.
    const isTiled = isWrittenElsewhere(stroke);
    const fillOpacity = fill ? opacity * paintAlpha(fill) : isTiled ? strokeOpacity : 1;
    const isApart = isMixed || (isTiled && fillOpacity !== strokeOpacity);
    if (isApart && fill && stroke) {
      this.paint(path, fill, null, look);
      this.paint(path, null, stroke, look);
      return;
    }
    // A missing fill must not overprint, since Ghostscript would then leave out a gradient stroke.
    const overprints = {
      overprintFill: !!fill && node.overprintFill,
      overprintStroke: !!stroke && node.overprintStroke,
      effects: node.effects,
    };
    const state = isMixed
      ? painter.extGState(fillOpacity, strokeOpacity, 'multiply')
      : painter.extGState(fillOpacity, strokeOpacity, blendMode, overprints);
    const { strokeAlign, strokeSubpaths, arrowheads, stretch } = shape;
    const isSided = strokeAlign === 'inside' || strokeAlign === 'outside';
    const isPlain = [fill, stroke].every(paint => !paint || paint.type === 'solid');
    // Use a single operator only if nothing is transparent. Viewers don't agree on what lies beneath a
    // transparent stroke.
    if (isPlain && state === null && !isSided && !strokeSubpaths && !stretch && !arrowheads?.length) {
      this.paintAtOnce(path, fill as SolidPaint | null, stroke as SolidPaint | null);
      return;
    }
    ops.push('q\n');
    painter.use(context, state);
    if (fill && stroke && strokeAlign === 'outside' && state === null && isOpaquePaint(fill)) {
      // The fill covers the inner half of the stroke.
      this.stroke(path, stroke, 2);
      this.fill(path, fill);
    } else {
      if (fill) this.fill(path, fill);
      if (stroke) this.strokeOnSide(path, stroke);
    }
    ops.push('Q\n');
    if (!stroke || !arrowheads?.length) return;
    // Arrowheads are filled but belong to the stroke, so only settings of the stroke apply.
    const { overprintStroke } = node;
    ops.push('q\n');
    painter.use(
      context,
      painter.extGState(strokeOpacity, strokeOpacity, blendMode, { ...node, overprintFill: overprintStroke }),
    );
    this.fill(pathOps(arrowheads), stroke, true);
    ops.push('Q\n');
  }

  /**
   * Whether an overprinting pattern has too many tiles to be written as copies. It is multiplied instead,
   * since printers would otherwise knock out the inks beneath.
   */
  private isMixed(
    fill: Paint | null | undefined,
    stroke: Paint | null | undefined,
    blendMode: BlendMode,
  ): boolean {
    const { node, copies, painter } = this;
    const { overprint = 'preserve', pdfx } = painter.options;
    if (overprint !== 'preserve' || pdfx === 'x1a' || blendMode !== 'normal') return false;
    return (
      (fill?.type === 'pattern' && !!node.overprintFill && !copies?.fill) ||
      (stroke?.type === 'pattern' && !!node.overprintStroke && !copies?.stroke)
    );
  }

  private paintAtOnce(path: string, fill: SolidPaint | null, stroke: SolidPaint | null): void {
    const { painter, context, node, shape } = this;
    const { ops, res, chosen } = context;
    const choose = (key: keyof typeof chosen, operators: string) => {
      if (chosen[key] !== operators) ops.push((chosen[key] = operators));
    };
    if (fill) choose('fill', painter.colors.colorOps(res, fill));
    if (stroke) {
      choose('line', strokeState(node));
      choose('stroke', painter.colors.colorOps(res, stroke, true));
    }
    const operator = fill ? (stroke ? 'B' : 'f') : 'S';
    ops.push(`${path}${operator}${fill && shape.evenOdd ? '*' : ''}\n`);
  }

  /** Fills an outline. With `asStroke`, the settings of the stroke apply. */
  private fill(path: string, paint: Paint, asStroke = false): void {
    const { painter, context, node } = this;
    const { ops } = context;
    const rule = this.shape.evenOdd && !asStroke ? '*' : '';
    const copies = this.copies?.[asStroke ? 'stroke' : 'fill'];
    if (copies) {
      this.showCopies(copies, `${path}W${rule} n\n`);
      return;
    }
    if (!isGradientPaint(paint)) {
      ops.push(this.choose(paint, false), `${path}f${rule}\n`);
      return;
    }
    // Clip before applying the mask. In the other order, browsers ignore the holes of a shape.
    ops.push('q\n', `${path}W${rule} n\n`);
    this.fade(paint);
    ops.push(shadeOps(painter, context, paint, node, colorsOver(node, asStroke)), 'Q\n');
  }

  /** Draws copies of a tile. Everything in them overprints, including strokes. */
  private showCopies({ artwork, places }: PdfCopies, clip: string): void {
    const { painter, context, opacity } = this;
    const { ops, res } = context;
    const inks = { overprintFill: true, overprintStroke: true };
    ops.push('q\n', clip);
    painter.use(context, painter.extGState(opacity, opacity, 'normal', inks));
    const name = res.name(res.xobject, 'Fm', artwork);
    for (const place of places) ops.push(`q\n${matrixOps(place)}/${name} Do\nQ\n`);
    ops.push('Q\n');
  }

  private strokeOnSide(path: string, paint: Paint): void {
    const { painter, context, node, shape } = this;
    const { strokeAlign, evenOdd, strokeSubpaths } = shape;
    const copies = this.copies?.stroke;
    if (copies) {
      this.showCopies(copies, `${pathOps(copies.area)}W n\n`);
      return;
    }
    if (strokeAlign !== 'inside' && strokeAlign !== 'outside') {
      this.stroke(strokeSubpaths ? pathOps(strokeSubpaths) : path, paint, 1);
      return;
    }
    const { ops } = context;
    ops.push('q\n');
    if (strokeAlign === 'inside') ops.push(`${path}W${evenOdd ? '*' : ''} n\n`);
    else {
      const bounds = sharedBounds(painter.doc, node, 'painted');
      const around = bounds && inflateRect(bounds, 4 * (node.strokeWidth ?? 1) + 10);
      ops.push(`${around ? rectOps(around) : ''}${path}W* n\n`);
    }
    this.stroke(path, paint, 2);
    ops.push('Q\n');
  }

  private stroke(path: string, paint: Paint, widthFactor: number): void {
    if (!path) return;
    const { ops } = this.context;
    if (fades(paint)) {
      ops.push('q\n');
      this.fade(paint as GradientPaint);
    }
    ops.push(strokeState(this.node, widthFactor), this.choose(paint, true));
    const { stretch, subpaths } = this.shape;
    if (stretch) {
      const inverse = invertMatrix(stretch);
      const even = subpaths.map(({ anchors, closed }) => ({
        anchors: transformAnchors(anchors, inverse),
        closed,
      }));
      ops.push(`q\n${matrixOps(stretch)}${pathOps(even)}S\nQ\n`);
    } else ops.push(`${path}S\n`);
    if (fades(paint)) ops.push('Q\n');
  }

  private choose(paint: Paint, stroking: boolean): string {
    const { painter, context, node, patterns } = this;
    return paintOps(painter, context, paint, { node, patterns, stroking });
  }

  /** Applies the opacities of a gradient as a mask, unless they are all equal. */
  private fade(paint: GradientPaint): void {
    const { painter, context, node, opacity } = this;
    if (gradientAlpha(paint) !== null || painter.options.pdfx === 'x1a') return;
    const bounds = sharedBounds(painter.doc, node, 'painted') ?? context.cull;
    const { object, frame } = shadingFor(painter, paint, node, 'opacity');
    const place = frame ? matrixOps(frame) : '';
    const mask = shadingMask(painter, object, { bounds, place, opacity });
    painter.use(context, painter.shared(`<< /Type /ExtGState /ca 1 /CA 1 ${mask} >>`));
  }
}

/** Returns operators that set a paint for strokes, or for fills that don't need a clip. */
export function paintOps(
  painter: PdfFilePainter,
  { res, patternBase }: PaintContext,
  paint: Paint,
  { node, patterns, stroking }: { node: Node; patterns?: Patterns; stroking: boolean },
): string {
  if (paint.type === 'solid') return painter.colors.colorOps(res, paint, stroking);
  let pattern = patterns?.get(paint);
  if (isGradientPaint(paint)) {
    const { object, frame } = shadingFor(painter, paint, node, colorsOver(node, stroking));
    const matrix = matrixText(frame ? multiplyMatrix(patternBase, frame) : patternBase);
    pattern = painter.shared(
      `<< /Type /Pattern /PatternType 2 /Shading ${object} 0 R /Matrix [${matrix}] >>`,
    );
  }
  if (typeof pattern !== 'number') return painter.colors.colorOps(res, '#000000', stroking);
  const name = res.name(res.pattern, 'P', pattern);
  return stroking ? `/Pattern CS /${name} SCN\n` : `/Pattern cs /${name} scn\n`;
}

/** Returns the opacity of a paint; 1 if it varies. */
export function paintAlpha(paint: Paint): number {
  if (paint.type === 'solid') return paint.opacity ?? 1;
  return isGradientPaint(paint) ? (gradientAlpha(paint) ?? 1) : 1;
}
