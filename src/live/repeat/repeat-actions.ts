import { expandLiveNode } from '../../core/live/expand-live';
import { artworkSettled } from '../../core/live/settled-artwork';
import { selectedObjects } from '../../editing/operations/selected-objects';
import type { App } from '../../shell/app/app';
import { dissolveGroups } from '../dissolve-groups';
import { selectedLiveGroups } from '../selected-live-groups';
import { makeRepeat, releaseRepeat } from './repeat-operations';
import { isRepeat, type RepeatMode, repeatPrefs } from './repeat-options';

const UNDO_TEXTS: Record<RepeatMode, string> = {
  radial: 'Radial Repeat',
  grid: 'Grid Repeat',
  mirror: 'Mirror Repeat',
};

/** Creates a repeat from the selected objects. A new mirror repeat opens its source for editing. */
export async function repeatSelection(app: App, mode: RepeatMode): Promise<void> {
  const editor = app.editor!;
  const { doc } = editor;
  const ids = selectedObjects(editor).filter(id => !doc.isLocked(id) && doc.get(id)!.type !== 'layer');
  if (!ids.length) return;
  const id = doc.transact(UNDO_TEXTS[mode], () => {
    const made = makeRepeat(editor, ids, mode, repeatPrefs(app)[mode]);
    if (made) editor.select([made]);
    return made;
  });
  if (id && mode === 'mirror') await editSources(app, id);
}

export async function editSources(
  app: App,
  id = selectedLiveGroups(app.editor, isRepeat)[0].id,
): Promise<void> {
  const editor = app.editor!;
  await app.commands.run('object.isolate', { id });
  editor.select(editor.doc.get(id)!.children!);
}

export async function releaseRepeats(app: App): Promise<void> {
  const editor = app.editor!;
  const { doc } = editor;
  const ids = selectedLiveGroups(editor, isRepeat).map(({ id }) => id);
  await dissolveGroups(app, 'Release Repeat', ids, id => releaseRepeat(doc, id));
}

export async function expandRepeats(app: App): Promise<void> {
  const editor = app.editor!;
  const { doc } = editor;
  const ids = selectedLiveGroups(editor, isRepeat).map(({ id }) => id);
  await artworkSettled(doc, ids);
  await dissolveGroups(app, 'Expand', ids, id => expandLiveNode(doc, id)?.id ?? []);
}
