import { childRecords, type DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { isMasked } from '../../../core/live/mask-art';
import { isBlended } from '../../../core/render/blend-modes';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import { isTransparentPaint } from '../../../engines/paint/gradient';
import { patternOfPaint } from '../../../engines/paint/pattern-definitions';
import { nodeTypeWriters } from '../../export-hooks';
import type { PdfFilePainter } from './pdf-file-painter';
import { isPicturedWhole } from './pictured-letters';
import { isSolidPicture } from './solid-pictures';

type FileOfDrawing = Pick<PdfFilePainter, 'doc' | 'options'>;

/** Whether a node, or anything in it, lets artwork beneath it show through. */
export function letsThrough(painter: FileOfDrawing, node: Node): boolean {
  if (node.hidden) return false;
  if (isTransparent(painter, node)) return true;
  if (node.type === 'image') return !isSolidPicture(painter.doc, node.asset);
  return (
    node.type !== 'compound' && childRecords(painter.doc, node).some(child => letsThrough(painter, child))
  );
}

/** Whether a node itself needs transparency in the file. */
export function isTransparent({ options, doc }: FileOfDrawing, node: Node): boolean {
  const tiles = [node.fill, node.stroke].flatMap(paint => patternOfPaint(doc, paint)?.art.nodes ?? []);
  if ([node, ...tiles].some(isGlass)) return true;
  if (options.overprint === 'simulate' && overprints(node)) return true;
  if (node.type === 'text' && isPicturedWhole(node, options.texts?.get(node.id))) return true;
  if (node.type === 'mesh') return options.pdfx === 'x1a' || node.points.some(({ a = 1 }) => a < 1);
  // Other features may write their nodes with transparency.
  if (nodeTypeWriters.pdf[node.type]) return true;
  // PDF/X-1a has no pictures with transparency.
  if (node.type === 'image' && options.pdfx === 'x1a') return !isSolidPicture(doc, node.asset);
  return false;
}

const isGlass = (node: Node): boolean =>
  isBlended(node) ||
  isMasked(node) ||
  !!activeRasterEffects(node) ||
  isTransparentPaint(node.fill) ||
  isTransparentPaint(node.stroke);

/** Whether a node, or anything in it, overprints. */
export function holdsOverprints(doc: DocumentView, node: Node): boolean {
  return (
    !node.hidden && (overprints(node) || childRecords(doc, node).some(child => holdsOverprints(doc, child)))
  );
}

const overprints = (node: Node): boolean => !!(node.overprintFill || node.overprintStroke);
