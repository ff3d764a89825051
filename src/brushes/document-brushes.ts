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

/** The brushes of a document in the order of the panel: the default ones until they are changed. */
export function documentBrushes({ root }: DocumentView): readonly Brush[] {
  return root.brushes ?? defaultBrushes();
}

/** Stores the list, inside a transaction. */
export function setDocumentBrushes(doc: Document, brushes: readonly Brush[]): void {
  doc.updateRoot({ brushes });
}

/** Lists never change, so that each needs its index only once. */
const indexes = new WeakMap<readonly Brush[], Map<string, Brush>>();

/** The brush with an id: that of the document, or else the built-in one. */
export function findBrush(doc: DocumentView, id: string | null | undefined): Brush | null {
  if (!id) return null;
  const brushes = documentBrushes(doc);
  let index = indexes.get(brushes);
  if (!index) indexes.set(brushes, (index = new Map(brushes.map(brush => [brush.id, brush]))));
  return index.get(id) ?? findBuiltInBrush(id) ?? null;
}

const NOT_OVERRIDDEN: ReadonlySet<string> = new Set(['id', 'type', 'name', 'art', 'tiles']);

/** The brush that draws a node's stroke, with the settings that this stroke has for itself. */
export function resolveBrush(doc: DocumentView, { brush: ref }: Pick<Node, 'brush'>): ResolvedBrush | null {
  const brush = findBrush(doc, ref?.id);
  if (!brush || !ref) return brush;
  const own = Object.entries(ref).filter(([key, value]) => !NOT_OVERRIDDEN.has(key) && value !== undefined);
  return own.length ? ({ ...brush, ...Object.fromEntries(own) } as ResolvedBrush) : brush;
}

/** What a node's strokes are painted with: its own, and those of its stack. */
export function brushRefsOf({ brush, appearance }: Node): BrushRef[] {
  const refs = brush?.id ? [brush] : [];
  for (const item of appearance ?? []) if (item.type === 'stroke' && item.brush?.id) refs.push(item.brush);
  return refs;
}

/** The ids of all nodes with a stroke that a brush draws, those in patterns included. */
export function nodesUsingBrush(doc: DocumentView, brushId: string): string[] {
  return [doc, ...documentsElsewhere(doc)].flatMap(view => strokesWith(view, new Set([brushId])));
}

/** The same in one piece of artwork, for any of several brushes. */
export function strokesWith(piece: DocumentView, brushIds: ReadonlySet<string>): string[] {
  const ids: string[] = [];
  walkArtwork(
    piece,
    node => void (brushRefsOf(node).some(({ id }) => brushIds.has(id)) && ids.push(node.id)),
  );
  return ids;
}

/** The ids of the document's brushes that nothing is painted with. */
export function unusedBrushIds(doc: DocumentView): string[] {
  const used = new Set<string>();
  walkArtwork(doc, node => addBrushIdsOf(node, used));
  // Graphic styles and patterns have strokes as well.
  const { brushes: _, ...root } = doc.root;
  addBrushIds(root, used);
  return documentBrushes(doc).flatMap(({ id }) => (used.has(id) ? [] : id));
}

/** The name, or with a number behind it when another brush of the document has it. */
export function uniqueBrushName(doc: DocumentView, name: string): string {
  return freeName(name, documentBrushes(doc));
}

/** Brushes go along with the strokes that they draw. Those of the program are there already. */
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

/** The ids of the brushes that records inside a value name, whatever holds them. */
function addBrushIds(value: unknown, found: Set<string>): void {
  if (typeof value !== 'object' || value === null) return;
  const { brush } = value as { brush?: Partial<BrushRef> | null };
  if (brush?.id) found.add(brush.id);
  for (const member of Object.values(value)) addBrushIds(member, found);
}
