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

/** What paints a shape in place of its patterns where these are to overprint, which printers don't do with them. */
export interface OverprintingCopies {
  fill: PdfCopies | null;
  stroke: (PdfCopies & { area: readonly Subpath[] }) | null;
}

/** Where nothing may be transparent, there is no other way to leave the inks beneath a pattern. */
const MOST_COPIES = 500_000;

/** Finds them; there are none for other paints, and where there would be too many. */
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

/** What the stroke of a shape covers, without arrowheads; null where that is too intricate. */
async function strokeArea(
  node: Node,
  { subpaths, line, align, evenOdd }: PaintedShape,
): Promise<Subpath[] | null> {
  const pen = strokeEngineParams({ ...node, strokeAlign: align } as Node, dashPatternOf(unbakedLine(node)));
  const outlines = { subpaths: line ?? subpaths, filled: true, evenodd: evenOdd };
  const results = await runGeometry(GeomOp.STROKE, [outlines], pen).catch(() => null);
  return results?.flatMap(result => result.subpaths) ?? null;
}
