import { withoutOverprint } from '../../color/separations/plate-paints';
import { printSpotsAsProcess } from '../../color/separations/spot-inks';
import { MappedDocument } from '../../core/document/derived-document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, RootRecord } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { PrintSettings } from '../../io/print/print-settings';
import { overprintingBlack } from '../../paint/recolor/black-overprint';

/** Caches the views of each document, since other caches are keyed by view. */
const views = new WeakMap<
  DocumentView,
  Map<(node: Node) => Node, { root: RootRecord; view: DocumentView }>
>();

function mappedView(doc: DocumentView, map: (node: Node) => Node): DocumentView {
  const known = views.get(doc) ?? new Map();
  views.set(doc, known);
  let entry = known.get(map);
  // Artboards are stored in the root, so a changed root needs a new view.
  if (entry?.root !== doc.root)
    known.set(map, (entry = { root: doc.root, view: new MappedDocument(doc, map) }));
  return entry.view;
}

/** Returns a view in which layers are shown or hidden as they are printed. */
export function printLayersView(doc: DocumentView, mode: PrintSettings['layers']): DocumentView {
  if (mode === 'visible') return doc;
  return mappedView(doc, mode === 'all' ? showLayer : hideUnprinted);
}

function showLayer(node: Node): Node {
  if (node.type !== 'layer' || !(node.hidden || node.template)) return node;
  return { ...node, hidden: false, template: false };
}

function hideUnprinted(node: Node): Node {
  return node.type === 'layer' && node.print === false ? { ...node, hidden: true } : node;
}

/** Returns a view in which spot inks are printed with process inks. */
export function spotToProcessView(doc: DocumentView): DocumentView {
  return mappedView(doc, printSpotsAsProcess);
}

/** Returns a view in which plain black overprints. */
export function overprintBlackView(doc: DocumentView): DocumentView {
  return mappedView(doc, overprintBlack);
}

/** Returns a view in which nothing overprints. */
export function knockingOutView(doc: DocumentView): DocumentView {
  return mappedView(doc, withoutOverprint);
}

function overprintBlack(node: Node): Node {
  const fills = overprintingBlack(node, 'fill', isBlack);
  const strokes = overprintingBlack(node, 'stroke', isBlack);
  return fills || strokes ? ({ ...node, ...fills, ...strokes } as Node) : node;
}

function isBlack(paint: Paint | null | undefined): boolean {
  if (paint?.type !== 'solid') return false;
  const { color, cmyk } = paint;
  return color.toLowerCase() === '#000000' || (!!cmyk && cmyk.k >= 100 && !(cmyk.c || cmyk.m || cmyk.y));
}
