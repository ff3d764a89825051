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

/** A result with a key that identifies the image and the options it was made from. */
export type KeyedTraceResult = TraceResult & { key: string };

export interface TraceRecord {
  kind: 'trace';
  [field: string]: unknown;
  /** Id of the preset that the options come from, or null for custom options. */
  preset: string | null;
  options: TraceOptions;
  view?: TraceView;
  result: KeyedTraceResult | null;
}

/** A group that contains an image and shows its trace. */
export type TraceNode = GroupNode & { live: TraceRecord };

const MOST_SWATCHES = 64;

export function isTraceObject(node: Node | null | undefined): node is TraceNode {
  return node?.type === 'group' && node.live?.kind === 'trace';
}

export function traceSourceImage(doc: DocumentView, trace: Node): ImageNode | null {
  const first = doc.get(trace.children?.[0] ?? '');
  return first?.type === 'image' ? first : null;
}

/** Returns the solid swatch colors in lowercase. */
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

/**
 * Returns a key for everything that a result depends on. Keys are stored in documents, so changing their
 * format would trace every image again.
 */
export function traceResultKey(doc: DocumentView, asset: string, given: unknown): string {
  const options = normalizeTraceOptions(given);
  const swatches = usesSwatches(options) ? documentSwatchColors(doc) : null;
  return fnv1a(JSON.stringify([asset, options, swatches])).toString(36);
}

/** Returns whether the result of a trace is missing or out of date. */
export function isTraceStale(doc: DocumentView, node: Node | null | undefined): boolean {
  const image = isTraceObject(node) && traceSourceImage(doc, node);
  if (!image) return false;
  const { result, options } = node.live;
  return result?.key !== traceResultKey(doc, image.asset, options);
}

export function selectedTraceObjects(editor: Editor | null): TraceNode[] {
  return selectedLiveGroups(editor, isTraceObject);
}

/** Returns the selected images that aren't traced yet. */
export function selectedImages(editor: Editor | null): ImageNode[] {
  if (!editor) return [];
  const { doc } = editor;
  return editor.topSelection().flatMap(id => {
    const node = doc.get(id);
    return node?.type === 'image' && !isTraceObject(doc.get(node.parent ?? '')) ? node : [];
  });
}
