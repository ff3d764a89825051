import { childRecords } from '../../../core/document/document-view';
import type { BlendMode, Node, StyleFields } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import { blendOperation } from '../../../core/render/blend-modes';
import { colorsOf } from '../../../engines/paint/gradient';
import type { PdfFilePainter } from './pdf-file-painter';

/** A shadow, or some of its inks. */
export interface ShadowPart {
  /** Null for a shadow in several colours. */
  inks: readonly number[] | null;
  mode: BlendMode;
  /** Where it is seen: only beneath its object, only around that, or in both places. */
  place: 'beneath' | 'around' | 'everywhere';
}

/**
 * The parts in which a shadow is written so that its object isn't mixed with it, which nobody means by overprinting. Where
 * something is seen through the object, it is the shadow on the plates of the object's own inks; on others, the object leaves
 * what was there without a shadow. An object that blends is mixed with its shadow on the canvas, too.
 */
export function shadowParts(
  painter: PdfFilePainter,
  node: Node,
  inks: readonly number[] | null,
  mode: BlendMode,
): ShadowPart[] {
  const { colors, options } = painter;
  const whole: ShadowPart = { inks, mode, place: 'everywhere' };
  if (blendOperation(node.blendMode) !== 'source-over') return [whole];
  if (!colors.isCmyk || (options.overprint ?? 'preserve') !== 'preserve') return [whole];
  const paints = overprintingPaints(painter, node);
  if (!paints.length) return [whole];
  const around: ShadowPart = { inks, mode, place: 'around' };
  if (!inks) return [around];
  const isCovered = inks.map((_, ink) => paints.every(paint => hasInk(painter, paint, ink)));
  const covered = inks.map((amount, ink) => (isCovered[ink] ? amount : 0));
  if (mode !== 'multiply') {
    // Whatever its inks, such a shadow takes away all others.
    if (isCovered.every(Boolean)) return [whole];
    const beneath: ShadowPart = { inks: covered, mode: 'multiply', place: 'beneath' };
    return covered.some(Boolean) ? [around, beneath] : [around];
  }
  const others = inks.map((amount, ink) => amount - covered[ink]);
  const parts = [
    { ...whole, inks: covered },
    { ...around, inks: others },
  ];
  return parts.filter(part => part.inks.some(Boolean));
}

/** What an object, or anything in it, is painted with that leaves other inks on their plates. */
function overprintingPaints({ doc }: PdfFilePainter, node: Node): Paint[] {
  const found: Paint[] = [];
  const look = (each: Node): void => {
    const styles: Partial<StyleFields>[] = [each, ...(each.type === 'text' ? (each.runs ?? []) : [])];
    for (const { fill, stroke } of styles) {
      if (fill && each.overprintFill) found.push(fill);
      if (stroke && each.overprintStroke) found.push(stroke);
    }
    if (each.type === 'compound') return;
    for (const child of childRecords(doc, each)) if (!child.hidden) look(child);
  };
  look(node);
  return found;
}

/** Whether some of a process ink is in a paint. What is converted may take any. */
function hasInk({ colors, options }: PdfFilePainter, paint: Paint, ink: number): boolean {
  const named = colorsOf(paint);
  const isSpot = (swatchId: string | undefined) => !!swatchId && !!options.spots?.has(swatchId);
  return !named.length || named.some(color => !isSpot(color.swatchId) && colors.values(color)[ink] > 0);
}
