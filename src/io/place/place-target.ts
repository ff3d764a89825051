import { layersInReach } from '../../core/document/edited-in-place';
import type { Editor } from '../../core/editor/editor';
import type { DrawTarget } from '../../core/editor/editor-types';
import { transactionsEnded } from '../../editing/operations/results';
import type { App } from '../../shell/app/app';
import type { PlaceOptions } from '../importers';

/**
 * Returns the container for placed artwork: the current drawing target, or the topmost visible and unlocked
 * layer. If there is none, tells the user and returns null. Call it before reading a file.
 */
export function placeTargetLayer(app: App, editor: Editor): string | null {
  const { doc } = editor;
  if (editor.canDrawInTarget()) return editor.targetLayer()!.id;
  const layer = layersInReach(doc).findLast(each => !each.locked && !each.hidden);
  if (layer) return layer.id;
  app.notify('Unlock or show a layer to place artwork.', { error: true });
  return null;
}

/**
 * Like `placeTargetLayer`, for inserting after a delay: waits until no transaction is open, without
 * interrupting the current tool. Also returns null if the document was closed meanwhile.
 */
export async function readyTargetLayer(app: App, editor: Editor): Promise<string | null> {
  await transactionsEnded(editor.doc);
  if (!app.editors.includes(editor)) return null;
  return placeTargetLayer(app, editor);
}

/** Inserts placed artwork as one undo step. Calls with the same `step` are merged. */
export function transactPlacing<T>({ doc }: Editor, { step }: PlaceOptions, insert: () => T): T {
  if (step) doc.continueStep(step);
  return doc.transact('Place', insert, { coalesce: step });
}

/** Returns the position inside that container. Call it within the transaction that inserts. */
export function placeInsertionPoint(editor: Editor, layerId: string): DrawTarget {
  const target = editor.canDrawInTarget() ? editor.drawTarget() : null;
  return target ?? { parentId: layerId, index: editor.doc.get(layerId)?.children?.length ?? 0 };
}
