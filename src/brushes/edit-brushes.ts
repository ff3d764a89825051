import { hasAppearance } from '../core/document/appearance';
import { copyName } from '../core/document/definitions';
import type { Document } from '../core/document/document';
import { changeEverywhere, type DocumentView } from '../core/document/document-view';
import { newId } from '../core/document/ids';
import type { Node } from '../core/document/node';
import { expandLiveNode } from '../core/live/expand-live';
import type { Brush, BrushOverrides, BrushRef, BrushType } from '../engines/brushes/brush';
import { BRUSH_TYPES, brushTypeDefaults } from '../engines/brushes/brush-types';
import { brushRefsOf, documentBrushes, findBrush, setDocumentBrushes, strokesWith } from './document-brushes';

/** Creates a brush from partial fields, with defaults and a new id if none is given. */
export function makeBrush<T extends BrushType>(
  fields: { type: T } & Partial<Extract<Brush, { type: T }>>,
): Extract<Brush, { type: T }> {
  const type: BrushType = fields.type;
  const defaults = brushTypeDefaults(type);
  const name = BRUSH_TYPES.find(({ id }) => id === type)!.shortLabel;
  return { ...defaults, id: newId('br'), name, ...fields } as Extract<Brush, { type: T }>;
}

/** Returns a deep copy with a new id. */
export function cloneBrush<B extends Brush>(brush: B, name = brush.name): B {
  return { ...structuredClone(brush), id: newId('br'), name };
}

/** Inserts a brush after another one, or at the end. Must run inside a transaction. */
export function insertBrush(doc: Document, brush: Brush, after?: string | null): Brush {
  const brushes = documentBrushes(doc);
  const before = brushes.findIndex(({ id }) => id === after);
  setDocumentBrushes(doc, brushes.toSpliced(before < 0 ? brushes.length : before + 1, 0, brush));
  return brush;
}

/** Replaces the brush with the same id. Must run inside a transaction. */
export function replaceBrush(doc: Document, brush: Brush): void {
  const brushes = documentBrushes(doc);
  const index = brushes.findIndex(({ id }) => id === brush.id);
  setDocumentBrushes(doc, index < 0 ? [...brushes, brush] : brushes.with(index, brush));
}

/** Inserts a copy after each brush and returns the ids of the copies. */
export function duplicateBrushes(doc: Document, ids: readonly string[]): string[] {
  return doc.transact('Duplicate Brush', () =>
    ids.flatMap(id => {
      const brush = findBrush(doc, id);
      if (!brush) return [];
      return insertBrush(doc, cloneBrush(brush, copyName(brush.name, documentBrushes(doc))), id).id;
    }),
  );
}

/** Deletes brushes. Their strokes become separate artwork (`expand`) or plain strokes (`remove`). */
export function deleteBrushes(doc: Document, ids: readonly string[], mode: 'remove' | 'expand'): void {
  const deleted = new Set(ids);
  doc.transact(ids.length > 1 ? 'Delete Brushes' : 'Delete Brush', () => {
    changeEverywhere(doc, piece => {
      for (const user of strokesWith(piece, deleted)) {
        if (mode === 'expand') expandStrokes(piece, user, deleted);
        else removeBrushes(piece, piece.get(user)!, deleted);
      }
    });
    setDocumentBrushes(
      doc,
      documentBrushes(doc).filter(({ id }) => !deleted.has(id)),
    );
  });
}

/** Moves a brush to another position in the list. */
export function moveBrush(doc: Document, id: string, index: number): void {
  const brushes = documentBrushes(doc);
  const brush = brushes.find(each => each.id === id);
  if (!brush) return;
  const others = brushes.filter(each => each !== brush);
  const place = Math.min(Math.max(0, index), others.length);
  doc.transact('Move Brush', () => setDocumentBrushes(doc, others.toSpliced(place, 0, brush)));
}

/** Replaces the settings that strokes override. Must run inside a transaction. */
export function setBrushOverrides(doc: Document, ids: readonly string[], overrides: BrushOverrides): void {
  for (const id of ids) {
    const { brush } = doc.get(id) ?? {};
    if (brush) doc.update(id, { brush: withOverrides(brush, overrides) });
  }
}

/** Returns a brush reference with other overrides. */
export function withOverrides({ id, seed, velocity }: BrushRef, overrides: BrushOverrides): BrushRef {
  return { ...overrides, id, ...(seed !== undefined && { seed }), ...(velocity && { velocity }) };
}

/** Replaces a brush in the strokes of nodes. Their overrides are kept. */
export function exchangeBrush(doc: Document, ids: readonly string[], from: string, to: string): void {
  const exchanged = (brush: BrushRef | null | undefined) =>
    brush?.id === from ? { ...brush, id: to } : brush;
  for (const id of ids) {
    const { brush, appearance } = doc.get(id)!;
    doc.update(id, {
      ...(brush && { brush: exchanged(brush) }),
      ...(appearance && {
        appearance: appearance.map(item => (item.brush ? { ...item, brush: exchanged(item.brush) } : item)),
      }),
    });
  }
}

/** Replaces the given brushes of a node with plain strokes. */
function removeBrushes(doc: Document, node: Node, brushes: ReadonlySet<string>): void {
  const plain = { brush: undefined, brushPressure: undefined };
  const appearance = node.appearance?.map(item =>
    item.brush && brushes.has(item.brush.id) ? { ...item, ...plain } : item,
  );
  doc.update(node.id, {
    ...(node.brush && brushes.has(node.brush.id) && plain),
    ...(appearance && { appearance }),
  });
}

/** Expands the strokes of a node that use any of the given brushes. */
function expandStrokes(doc: Document, id: string, brushes: ReadonlySet<string>): void {
  const node = doc.get(id);
  if (!node) return;
  if (!hasAppearance(node)) {
    // If the stroke paints nothing, the path is kept.
    if (expandLiveNode(doc, id)?.id === id) removeBrushes(doc, node, brushes);
    return;
  }
  const parts = expandLiveNode(doc, id);
  for (const part of parts ? strokesWithin(doc, parts.id, brushes) : []) expandLiveNode(doc, part);
}

function strokesWithin(doc: DocumentView, start: string, brushes: ReadonlySet<string>): string[] {
  const ids: string[] = [];
  doc.walk(node => void (brushRefsOf(node).some(ref => brushes.has(ref.id)) && ids.push(node.id)), start);
  return ids;
}
