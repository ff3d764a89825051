import type { Node } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import { subpathsBounds } from '../../../core/geometry/curves';
import type { Subpath } from '../../../core/geometry/types';
import { GeomOp } from '../../../engines/geometry/geometry-codec';
import { runGeometry } from '../../../engines/geometry/run-geometry';
import { strokeEngineParams } from '../../../engines/geometry/stroke-params';
import { dashPatternOf } from '../../../engines/paint/dash-alignment';
import { unbakedLine } from '../../baked-document';
import { type PdfCopies, type PdfOverprintWriter, pdfOverprintWriters } from '../../export-hooks';
import type { PdfFilePainter } from './pdf-file-painter';
import type { PaintedShape } from './write-paths';

/** Copies of tiles that replace overprinting patterns of a shape, since printers don't overprint patterns. */
export interface OverprintingCopies {
  fill: PdfCopies | null;
  stroke: (PdfCopies & { area: readonly Subpath[] }) | null;
}

/** The maximum for PDF/X-1a. Without transparency, copies are the only way to overprint a pattern. */
const MOST_COPIES = 500_000;

/**
 * Creates the copies for a shape. They are null for paints that aren't patterns, and if there would be too
 * many.
 */
export async function overprintingCopies(
  painter: PdfFilePainter,
  node: Node,
  shape: PaintedShape,
): Promise<OverprintingCopies> {
  const { fill, stroke, subpaths, arrowheads = [] } = shape;
  const most = painter.options.pdfx === 'x1a' ? MOST_COPIES : undefined;
  const isKept = (painter.options.overprint ?? 'preserve') === 'preserve';
  const copiesIn = async (paint: Paint, covered: readonly Subpath[]) => {
    const write = pdfOverprintWriters[paint.type] as PdfOverprintWriter | undefined;
    return (await write?.(painter, paint, subpathsBounds(covered), most)) ?? null;
  };
  const hasCopies = (paint: Paint | null | undefined): paint is Paint =>
    !!paint && paint.type in pdfOverprintWriters;
  const area = isKept && node.overprintStroke && hasCopies(stroke) ? await strokeArea(node, shape) : null;
  const strokeCopies = area?.length ? await copiesIn(stroke!, [...area, ...arrowheads]) : null;
  return {
    fill: isKept && node.overprintFill && fill ? await copiesIn(fill, subpaths) : null,
    stroke: strokeCopies && { ...strokeCopies, area: area! },
  };
}

/** Returns the area that a stroke covers, without arrowheads; null if it is too complex. */
async function strokeArea(
  node: Node,
  { subpaths, strokeSubpaths, strokeAlign, evenOdd }: PaintedShape,
): Promise<Subpath[] | null> {
  const pen = strokeEngineParams({ ...node, strokeAlign } as Node, dashPatternOf(unbakedLine(node)));
  const outlines = { subpaths: strokeSubpaths ?? subpaths, filled: true, evenodd: evenOdd };
  const results = await runGeometry(GeomOp.STROKE, [outlines], pen).catch(() => null);
  return results?.flatMap(result => result.subpaths) ?? null;
}
