import { layersInReach } from '../../core/document/edited-in-place';
import type { Editor } from '../../core/editor/editor';
import type { DrawTarget } from '../../core/editor/editor-types';
import { transactionsEnded } from '../../engines/geometry/results';
import type { App } from '../../shell/app/app';
import type { PlaceOptions } from '../importers';

/**
 * The container for placed artwork: where drawing goes, or the topmost layer that can be seen and changed. Null, which
 * the user is told, where there is none: ask before reading a file.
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
 * The same when the artwork is there: waits until no change is under way, and leaves the current tool at what it does.
 * Null also when the document was closed meanwhile.
 */
export async function readyTargetLayer(app: App, editor: Editor): Promise<string | null> {
  await transactionsEnded(editor.doc);
  if (!app.editors.includes(editor)) return null;
  return placeTargetLayer(app, editor);
}

/** Inserts placed artwork as one undo step, together with all else that has the same `step`. */
export function transactPlacing<T>({ doc }: Editor, { step }: PlaceOptions, insert: () => T): T {
  if (step) doc.continueStep(step);
  return doc.transact('Place', insert, { coalesce: step });
}

/** The place within that container; asked inside the transaction that inserts. */
export function placeInsertionPoint(editor: Editor, layerId: string): DrawTarget {
  const target = editor.canDrawInTarget() ? editor.drawTarget() : null;
  return target ?? { parentId: layerId, index: editor.doc.get(layerId)?.children?.length ?? 0 };
}
