import type { Document } from '../../core/document/document';
import { isSymbolDefinition } from '../../core/document/symbol-records';
import { overrideOf } from '../model/instance-look';
import { changeInstances } from '../model/symbol-store';

/** Has the pieces of a part keep the colours that instances of its symbol gave it; inside the transaction that has cut it. */
export function colorPieces(doc: Document, id: string, others: readonly string[]): void {
  const symbol = doc.ancestors(id).find(isSymbolDefinition);
  if (!symbol) return;
  changeInstances(doc, symbol.id, instance => {
    const own = overrideOf(instance, id);
    return own
      ? { overrides: { ...instance.overrides, ...Object.fromEntries(others.map(piece => [piece, own])) } }
      : null;
  });
}
