import { getOrMake } from '../base/get-or-make';
import { transformNodes } from '../core/bounds/transform-nodes';
import { ENLARGED } from '../core/bounds/transform-options';
import type { Document } from '../core/document/document';
import type { DocumentChange } from '../core/document/document-tree';
import { lastingFieldsOf } from '../core/document/in-place-of';
import type { GroupNode, Node } from '../core/document/node';
import { makeInstance, type SymbolInstance } from '../core/document/symbol-records';
import type { Editor } from '../core/editor/editor';
import { invertMatrix } from '../core/geometry/matrix';
import type { ImportedSymbol } from '../io/svg/reader/convert-use';
import { registrationPoint, symbolBounds } from './model/symbol-bounds';
import { createSymbol, getSymbol, isPlacedInArtwork, updateSymbolDefinition } from './model/symbol-store';

type MarkedGroup = GroupNode & { importedSymbol: ImportedSymbol };

/** Returns the imported groups on layers that have to become instances, limited to `ids` if given. */
function importedSymbolGroups(doc: Document, ids: Iterable<string> | null = null): string[] {
  const candidates = ids ? Array.from(ids, id => doc.get(id)) : doc.nodes.values();
  const groups: string[] = [];
  for (const node of candidates) if (isMarked(node) && isPlacedInArtwork(doc, node.id)) groups.push(node.id);
  return groups;
}

/**
 * Creates symbols from artwork that an imported file uses several times, and replaces its uses with
 * instances. Must run inside a transaction.
 */
function makeSymbolsFromImported(
  doc: Document,
  ids: readonly string[] = importedSymbolGroups(doc),
): string[] {
  const depth = new Map(ids.map(id => [id, doc.ancestors(id).length]));
  const symbols = new Map<string, string>();
  const instances: string[] = [];
  // Start with the innermost groups, because a symbol must exist before one that contains it.
  for (const id of ids.toSorted((a, b) => depth.get(b)! - depth.get(a)!)) {
    const group = doc.get(id);
    if (!isMarked(group)) continue;
    const { key, name, m, isUnused } = group.importedSymbol;
    const symbol = getOrMake(symbols, key, () => symbolFrom(doc, group, name || 'Symbol'));
    if (isUnused) {
      doc.remove(id);
      continue;
    }
    const { opacity = 1, blendMode = 'normal', effects = [], hidden, locked, opacityMask } = group;
    const look = { name: group.name || '', opacity, blendMode, effects, hidden, locked };
    const extra = { ...look, ...(opacityMask && { opacityMask }), ...lastingFieldsOf(group) };
    const instance = makeInstance(symbol, m, extra as Partial<SymbolInstance>);
    const parent = doc.parentOf(id)!;
    const index = parent.children!.indexOf(id);
    doc.remove(id);
    instances.push(doc.insert(instance, parent.id, index).id);
  }
  return instances;
}

/**
 * Creates the symbols of a document that was just opened. It isn't an undo step and doesn't mark the document
 * as changed.
 */
export function makeSymbolsOnOpening({ doc }: Editor): void {
  if (doc.undoStack.length || doc.tx || doc.readOnly || !importedSymbolGroups(doc).length) return;
  const wasSaved = !doc.dirty;
  doc.transact('Make Symbols', () => makeSymbolsFromImported(doc));
  doc.undoStack.length = 0;
  doc.emit('history');
  if (wasSaved) doc.markSaved();
}

/**
 * Creates the symbols of placed or pasted artwork after its transaction has ended. Ignores remote changes,
 * which the collaborator's editor handles.
 */
export function makeSymbolsAfter({ doc }: Editor, change: DocumentChange): void {
  if (!change.commit || !change.structural || change.undo || change.remote) return;
  if (!importedSymbolGroups(doc, change.ids).length) return;
  queueMicrotask(() => {
    const groups = importedSymbolGroups(doc, change.ids);
    if (!doc.tx && groups.length) doc.transact('Make Symbols', () => makeSymbolsFromImported(doc, groups));
  });
}

function symbolFrom(doc: Document, group: MarkedGroup, name: string): string {
  const { id } = createSymbol(doc, { name });
  const art = doc.insertAll(doc.cloneSubtrees(group.children), id).map(node => node.id);
  const back = invertMatrix(group.importedSymbol.m);
  transformNodes(doc, art, back, { ...ENLARGED, slantsGradients: true });
  updateSymbolDefinition(doc, id, { reg: registrationPoint(symbolBounds(doc, getSymbol(doc, id)!)) });
  return id;
}

function isMarked(node: Node | undefined): node is MarkedGroup {
  return node?.type === 'group' && !!node.importedSymbol;
}
