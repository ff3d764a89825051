import type { Document } from '../../core/document/document';
import type { LiveKind } from '../../core/live/live-kinds';
import { drawNode } from '../../core/render/draw-node';
import { traceSourceImage } from './trace-object';

/** Traces that show their source image, for comparison. */
export interface ComparedTraces {
  doc: Document;
  ids: ReadonlySet<string>;
}

let compared: ComparedTraces | null = null;

/**
 * Shows the source images instead of the traces, or the traces again for null. The caller must redraw the
 * canvas. Not stored in the document, so that saved and exported files always contain the traces.
 */
export function compareTraces(traces: ComparedTraces | null): void {
  compared = traces;
}

export const drawComparedTrace: NonNullable<LiveKind['draw']> = (context, doc, node, options) => {
  if (!compared?.ids.has(node.id) || doc !== compared.doc || options.strict) return false;
  drawNode(context, doc, traceSourceImage(doc, node), options);
  return true;
};
