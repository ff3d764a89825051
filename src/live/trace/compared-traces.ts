import type { Document } from '../../core/document/document';
import type { LiveKind } from '../../core/live/live-kinds';
import { drawNode } from '../../core/render/draw-node';
import { traceSourceImage } from './trace-object';

/** Traced pictures that are shown as they were, while somebody compares. */
export interface ComparedTraces {
  doc: Document;
  ids: ReadonlySet<string>;
}

let compared: ComparedTraces | null = null;

/**
 * Shows the pictures in place of their traces, or with null the traces again; whoever calls has the canvas drawn. This is no
 * part of the document, so that whatever is saved or exported meanwhile holds the traces.
 */
export function compareTraces(traces: ComparedTraces | null): void {
  compared = traces;
}

export const drawComparedTrace: NonNullable<LiveKind['draw']> = (context, doc, node, options) => {
  if (!compared?.ids.has(node.id) || doc !== compared.doc || options.strict) return false;
  drawNode(context, doc, traceSourceImage(doc, node), options);
  return true;
};
