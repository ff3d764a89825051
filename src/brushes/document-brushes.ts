import { getOrMake } from '../base/get-or-make';
import { defineKind, freeName } from '../core/document/definitions';
import type { Document } from '../core/document/document';
import { type DocumentView, documentsElsewhere, walkArtwork } from '../core/document/document-view';
import type { Node } from '../core/document/node';
import type { Brush, BrushRef, ResolvedBrush } from '../engines/brushes/brush';
import { defaultBrushes, findBuiltInBrush } from './brush-catalog';

declare module '../core/document/definitions' {
  interface Needs {
    brushes?: readonly Brush[];
  }
}

/** Returns the brushes of a document in panel order, or the default ones if it has no list. */
export function documentBrushes({ root }: DocumentView): readonly Brush[] {
  return root.brushes ?? defaultBrushes();
}

/** Stores the list of brushes. Must run inside a transaction. */
export function setDocumentBrushes(doc: Document, brushes: readonly Brush[]): void {
  doc.updateRoot({ brushes });
}

/** Indexes brushes by id. Lists are immutable, so each is indexed only once. */
const indexes = new WeakMap<readonly Brush[], Map<string, Brush>>();

/** Finds a brush by id in the document or among the built-in ones. */
export function findBrush(doc: DocumentView, id: string | null | undefined): Brush | null {
  if (!id) return null;
  const brushes = documentBrushes(doc);
  const index = getOrMake(indexes, brushes, () => new Map(brushes.map(brush => [brush.id, brush])));
  return index.get(id) ?? findBuiltInBrush(id) ?? null;
}

const NOT_OVERRIDDEN: ReadonlySet<string> = new Set(['id', 'type', 'name', 'art', 'tiles']);

/** Returns the brush of a node's stroke, including the settings that the stroke overrides. */
export function resolveBrush(doc: DocumentView, { brush: ref }: Pick<Node, 'brush'>): ResolvedBrush | null {
  const brush = findBrush(doc, ref?.id);
  if (!brush || !ref) return brush;
  const own = Object.entries(ref).filter(([key, value]) => !NOT_OVERRIDDEN.has(key) && value !== undefined);
  return own.length ? ({ ...brush, ...Object.fromEntries(own) } as ResolvedBrush) : brush;
}

/** Returns the brushes used by a node's stroke and its appearance items. */
export function brushRefsOf({ brush, appearance }: Node): BrushRef[] {
  const refs = brush?.id ? [brush] : [];
  for (const item of appearance ?? []) if (item.type === 'stroke' && item.brush?.id) refs.push(item.brush);
  return refs;
}

/** Returns the ids of all nodes that use a brush, including those in patterns. */
export function nodesUsingBrush(doc: DocumentView, brushId: string): string[] {
  return [doc, ...documentsElsewhere(doc)].flatMap(view => strokesWith(view, new Set([brushId])));
}

/** Returns the ids of the nodes in a piece of artwork that use any of the given brushes. */
export function strokesWith(piece: DocumentView, brushIds: ReadonlySet<string>): string[] {
  const ids: string[] = [];
  walkArtwork(
    piece,
    node => void (brushRefsOf(node).some(({ id }) => brushIds.has(id)) && ids.push(node.id)),
  );
  return ids;
}

export function unusedBrushIds(doc: DocumentView): string[] {
  const used = new Set<string>();
  walkArtwork(doc, node => addBrushIdsOf(node, used));
  // Graphic styles and patterns can use brushes, too.
  const { brushes: _, ...root } = doc.root;
  addBrushIds(root, used);
  return documentBrushes(doc).flatMap(({ id }) => (used.has(id) ? [] : id));
}

/** Returns the name, with a number appended if it is taken. */
export function uniqueBrushName(doc: DocumentView, name: string): string {
  return freeName(name, documentBrushes(doc));
}

/** Copies brushes together with the strokes that use them. Built-in brushes exist everywhere. */
export const BRUSH_KIND = defineKind<Brush>({
  key: 'brushes',
  list: documentBrushes,
  add(doc, given) {
    setDocumentBrushes(doc, [...documentBrushes(doc), { ...given, name: uniqueBrushName(doc, given.name) }]);
    return given.id;
  },
});

function addBrushIdsOf(node: Node, found: Set<string>): void {
  for (const { id } of brushRefsOf(node)) found.add(id);
  if (node.opacityMask) addBrushIds(node.opacityMask, found);
}

/** Collects the ids of all brushes referenced in nested records. */
function addBrushIds(value: unknown, found: Set<string>): void {
  if (typeof value !== 'object' || value === null) return;
  const { brush } = value as { brush?: Partial<BrushRef> | null };
  if (brush?.id) found.add(brush.id);
  for (const member of Object.values(value)) addBrushIds(member, found);
}
