/*
 * Runs the dialog flow for deleting brushes. `deleteBrushFlow` first finds the objects that use
 * the brushes, then asks one of two questions: what to do with their strokes, or a plain
 * confirmation if there are none. Both questions answer with a mode, or null for cancel, and the
 * mode is passed on to `deleteBrushes`.
 */
import { readyToExpand } from '../../geometry/commands/expand-appearance';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { brushState, setCurrentBrush } from '../brush-state';
import { documentBrushes, findBrush, nodesUsingBrush } from '../document-brushes';
import { deleteBrushes } from '../edit-brushes';

/**
 * Asks before brushes are deleted, and how to handle strokes that use them. Returns whether they were
 * deleted.
 */
export async function deleteBrushFlow(app: App, ids: readonly string[]): Promise<boolean> {
  const { editor } = app;
  if (!editor || !ids.length) return false;
  const { doc } = editor;
  // The set counts an object once even if it uses several of the brushes.
  const users = [...new Set(ids.flatMap(id => nodesUsingBrush(doc, id)))];
  const mode = await (users.length ? askAboutStrokes(app, ids.length, users.length) : askPlainly(app, ids));
  if (!mode) return false;
  // Expanding has to be prepared asynchronously, so this is awaited before the deletion, which
  // runs without a pause.
  if (mode === 'expand') await readyToExpand(doc, users);
  deleteBrushes(doc, ids, mode);
  // This comes after the deletion so that the first brush in the list is one that remains. If none
  // is left, the current brush becomes null.
  const { currentId } = brushState(app);
  if (currentId && ids.includes(currentId)) setCurrentBrush(app, documentBrushes(doc)[0]?.id ?? null);
  return true;
}

const titleFor = (count: number) => (count > 1 ? 'Delete Brushes' : 'Delete Brush');

async function askAboutStrokes(app: App, count: number, users: number): Promise<'remove' | 'expand' | null> {
  const message =
    `${users} ${users === 1 ? 'object uses' : 'objects use'} ${count > 1 ? 'these brushes' : 'this brush'}. ` +
    'Expand the strokes into artwork, or remove the brush and keep plain strokes?';
  // Cancel has no value, so it is turned into null below, and the flow stops before changing
  // anything.
  const answer = await app.dialogs.open({
    title: titleFor(count),
    className: 'message',
    body: buildElement('p', message),
    buttons: [
      { label: 'Cancel', left: true },
      { label: 'Remove Strokes', value: 'remove' },
      { label: 'Expand Strokes', value: 'expand', primary: true },
    ],
  });
  return (answer as 'remove' | 'expand' | undefined) ?? null;
}

async function askPlainly(app: App, ids: readonly string[]): Promise<'remove' | null> {
  // A single brush is named in quotes, several are counted. The editor is known to exist because
  // `deleteBrushFlow` returns early without one.
  const what = ids.length > 1 ? `${ids.length} brushes` : `“${findBrush(app.editor!.doc, ids[0])?.name}”`;
  const sure = await app.dialogs.confirm({
    title: titleFor(ids.length),
    message: `Delete ${what}?`,
    okLabel: 'Delete',
    danger: true,
  });
  // No stroke uses these brushes, so there is nothing to expand and `remove` is the one mode
  // needed.
  return sure === true ? 'remove' : null;
}
