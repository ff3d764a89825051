import type { Document } from '../core/document/document';
import { type DocumentView, walkArtwork } from '../core/document/document-view';
import type { Node } from '../core/document/node';
import { defaultBrushes, findBuiltInBrush } from './brush-catalog';
import type { Brush, BrushRef, ResolvedBrush } from './model/brush';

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

/** The ids of all nodes with a stroke that a brush draws. */
export function nodesUsingBrush(doc: DocumentView, brushId: string): string[] {
  const ids: string[] = [];
  walkArtwork(doc, node => void (brushRefsOf(node).some(({ id }) => id === brushId) && ids.push(node.id)));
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

/** The ids of the brushes that the nodes are painted with, in the order of their first use. */
export function brushIdsOf(nodes: readonly Node[]): Set<string> {
  const ids = new Set<string>();
  for (const node of nodes) addBrushIdsOf(node, ids);
  return ids;
}

/** The name, or with a number behind it when another brush of the document has it. */
export function uniqueBrushName(doc: DocumentView, name: string): string {
  const taken = new Set(documentBrushes(doc).map(brush => brush.name));
  if (!taken.has(name)) return name;
  let number = 2;
  while (taken.has(`${name} ${number}`)) number++;
  return `${name} ${number}`;
}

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
