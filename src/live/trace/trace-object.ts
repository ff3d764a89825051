import { fnv1a } from '../../base/hash';
import type { DocumentView } from '../../core/document/document-view';
import type { GroupNode, ImageNode, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { swatchesOf } from '../../engines/paint/swatches';
import { normalizeTraceOptions, type TraceOptions } from '../../engines/tracing/trace-options';
import type { TraceResult } from '../../engines/tracing/trace-result';
import { selectedLiveGroups } from '../selected-live-groups';

export type TraceView = 'result' | 'resultOutlines' | 'outlines' | 'outlinesSource' | 'source';

export const TRACE_VIEWS: readonly { value: TraceView; label: string }[] = [
  { value: 'result', label: 'Result' },
  { value: 'resultOutlines', label: 'Result with Outlines' },
  { value: 'outlines', label: 'Outlines' },
  { value: 'outlinesSource', label: 'Outlines with Source Image' },
  { value: 'source', label: 'Source Image' },
];

/** A result that tells by its key which picture and options it was made of. */
export type KeyedTraceResult = TraceResult & { key: string };

export interface TraceRecord {
  kind: 'trace';
  [field: string]: unknown;
  /** The preset that the options come from; null for options of one's own. */
  preset: string | null;
  options: TraceOptions;
  view?: TraceView;
  result: KeyedTraceResult | null;
}

/** A group that holds a picture and shows what tracing has made of it. */
export type TraceNode = GroupNode & { live: TraceRecord };

const MOST_SWATCHES = 64;

export function isTraceObject(node: Node | null | undefined): node is TraceNode {
  return node?.type === 'group' && node.live?.kind === 'trace';
}

export function traceSourceImage(doc: DocumentView, trace: Node): ImageNode | null {
  const first = doc.get(trace.children?.[0] ?? '');
  return first?.type === 'image' ? first : null;
}

/** The plain colours among the swatches, in lower case. */
export function documentSwatchColors(doc: DocumentView): string[] {
  return swatchesOf(doc)
    .flatMap(({ paint }) =>
      paint?.type === 'solid' && /^#[0-9a-f]{6}$/i.test(paint.color) ? paint.color : [],
    )
    .slice(0, MOST_SWATCHES)
    .map(color => color.toLowerCase());
}

export function usesSwatches({ mode, palette }: Pick<TraceOptions, 'mode' | 'palette'>): boolean {
  return mode === 'color' && palette === 'swatches';
}

/** Says what a result depends on. Documents keep these keys: one made otherwise has everything traced anew. */
export function traceResultKey(doc: DocumentView, asset: string, given: unknown): string {
  const options = normalizeTraceOptions(given);
  const swatches = usesSwatches(options) ? documentSwatchColors(doc) : null;
  return fnv1a(JSON.stringify([asset, options, swatches])).toString(36);
}

/** Whether a traced picture shows a result of other options, of another picture, or none. */
export function isTraceStale(doc: DocumentView, node: Node | null | undefined): boolean {
  const image = isTraceObject(node) && traceSourceImage(doc, node);
  if (!image) return false;
  const { result, options } = (node as TraceNode).live;
  return result?.key !== traceResultKey(doc, image.asset, options);
}

export function selectedTraceObjects(editor: Editor | null): TraceNode[] {
  return selectedLiveGroups(editor, isTraceObject);
}

/** The selected pictures that nobody has traced yet. */
export function selectedImages(editor: Editor | null): ImageNode[] {
  if (!editor) return [];
  const { doc } = editor;
  return editor.topSelection().flatMap(id => {
    const node = doc.get(id);
    return node?.type === 'image' && !isTraceObject(doc.get(node.parent ?? '')) ? node : [];
  });
}
