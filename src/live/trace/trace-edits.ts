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

/**
 * The fields of a new trace. All functions in this file except `storeTraceResult` must run inside a
 * transaction.
 */

export interface TraceObjectData {
  options: Partial<TraceOptions>;
  preset?: string | null;
  result?: KeyedTraceResult | null;
}

/** Replaces an image with a group that contains it and shows its trace. */
export function makeTraceObject(
  doc: Document,
  imageId: string,
  { options, preset = null, result = null }: TraceObjectData,
): TraceNode | null {
  const image = doc.get(imageId);
  if (image?.type !== 'image') return null;
  const parent = doc.parentOf(imageId)!;
  const live: TraceRecord = {
    kind: 'trace',
    preset,
    options: normalizeTraceOptions(options),
    view: 'result',
    result,
  };
  const group = createGroup([], { live });
  doc.insert(group, parent.id, parent.children!.indexOf(imageId));
  doc.move(imageId, group.id);
  return doc.get(group.id) as TraceNode;
}

/** Replaces a trace with its source image. Returns the id of the image, or null. */
export function releaseTraceObject(doc: Document, id: string): string | null {
  const trace = doc.get(id);
  if (!isTraceObject(trace)) return null;
  const image = traceSourceImage(doc, trace);
  for (const child of trace.children) if (child !== image?.id) doc.remove(child);
  dissolve(doc, [id]);
  return image?.id ?? null;
}

/** Replaces a trace with plain paths. Returns null if there is no result yet. */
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

/** Stores a new result unless the options or the image have changed since. Doesn't create an undo step. */
export function storeTraceResult(doc: Document, id: string, result: KeyedTraceResult): boolean {
  const trace = doc.get(id);
  const image = isTraceObject(trace) && traceSourceImage(doc, trace);
  if (!image) return false;
  const { live } = trace;
  if (result.key !== traceResultKey(doc, image.asset, live.options)) return false;
  return doc.amendWithoutHistory(id, { live: { ...live, result } });
}
