import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { inheritedFrom } from '../../core/document/in-place-of';
import type { Node } from '../../core/document/node';
import { expandLiveNode } from '../../core/live/expand-live';
import { dissolve } from '../../editing/operations/grouping';
import { normalizeTraceOptions, type TraceOptions } from '../../engines/tracing/trace-options';
import {
  isTraceObject,
  type KeyedTraceResult,
  type TraceNode,
  type TraceRecord,
  traceResultKey,
  traceSourceImage,
} from './trace-object';

/** All but `storeTraceResult` change the document inside a transaction that the caller has opened. */

export interface TraceObjectData {
  options: Partial<TraceOptions>;
  preset?: string | null;
  view?: TraceRecord['view'];
  result?: KeyedTraceResult | null;
}

/** Puts a picture into a group that shows its trace. */
export function makeTraceObject(
  doc: Document,
  imageId: string,
  { options, preset = null, view = 'result', result = null }: TraceObjectData,
): TraceNode | null {
  const image = doc.get(imageId);
  if (image?.type !== 'image') return null;
  const parent = doc.parentOf(imageId)!;
  const live: TraceRecord = { kind: 'trace', preset, options: normalizeTraceOptions(options), view, result };
  const group = createGroup([], { live });
  doc.insert(group, parent.id, parent.children!.indexOf(imageId));
  doc.move(imageId, group.id);
  return doc.get(group.id) as TraceNode;
}

/** Puts the picture in the place of its trace; answers it, or null. */
export function releaseTraceObject(doc: Document, id: string): string | null {
  const trace = doc.get(id);
  if (!isTraceObject(trace)) return null;
  const image = traceSourceImage(doc, trace);
  for (const child of trace.children) if (child !== image?.id) doc.remove(child);
  dissolve(doc, [id]);
  return image?.id ?? null;
}

/** Puts plain paths in the place of a traced picture; null where there is no result yet. */
export function expandTraceObject(doc: Document, id: string): Node | null {
  const trace = doc.get(id);
  if (!isTraceObject(trace) || !trace.live.result) return null;
  const image = traceSourceImage(doc, trace);
  const made = expandLiveNode(doc, id);
  if (!image || !made) return made;
  const name = made.name || image.name;
  return doc.update(made.id, { name, ...inheritedFrom(image, [made, ...doc.descendants(made.id)]) }) ?? made;
}

export function updateTraceLive(doc: Document, id: string, patch: Partial<TraceRecord>): void {
  const trace = doc.get(id);
  if (!isTraceObject(trace)) return;
  const live = { ...trace.live, ...patch };
  if (patch.options) live.options = normalizeTraceOptions({ ...trace.live.options, ...patch.options });
  doc.update(id, { live });
}

/** Shows a result that has just come, if it still fits. It is no undo step; undo and redo carry it along. */
export function storeTraceResult(doc: Document, id: string, result: KeyedTraceResult): boolean {
  const trace = doc.get(id);
  const image = isTraceObject(trace) && traceSourceImage(doc, trace);
  if (!image) return false;
  const { live } = trace as TraceNode;
  if (result.key !== traceResultKey(doc, image.asset, live.options)) return false;
  return doc.amend(id, { live: { ...live, result } });
}
