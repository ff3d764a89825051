/*
 * Carries out the make, release and edit commands on the current selection and keeps the active
 * tool in step: making or editing a group ends in the interlace tool, releasing one leaves it.
 */
import { selectedObjects } from '../../editing/operations/selected-objects';
import type { App } from '../../shell/app/app';
import { dissolveGroups } from '../dissolve-groups';
import { selectedLiveGroups } from '../selected-live-groups';
import { makeInterlace, releaseInterlace } from './interlace-edits';
import { isInterlace } from './interlace-records';

export function interlaceSelection(app: App): void {
  const editor = app.editor!;
  const { doc } = editor;
  const ids = selectedObjects(editor).filter(id => doc.get(id)!.type !== 'layer');
  const made = doc.transact('Make Interlace', () => {
    const id = makeInterlace(editor, ids);
    if (id) editor.select([id]);
    return id;
  });
  // The id is null when fewer than two unlocked objects were left, and then the tool stays as it
  // was.
  if (made) app.setTool('interlace');
}

export async function releaseInterlaced(app: App): Promise<void> {
  const editor = app.editor!;
  const ids = selectedLiveGroups(editor, isInterlace).map(({ id }) => id);
  if (app.toolId === 'interlace') app.setTool('selection');
  await dissolveGroups(app, 'Release Interlace', ids, id => releaseInterlace(editor.doc, id));
}

export function editInterlaced(app: App): void {
  // Needs at least one selected interlaced group; with none, reading `group.id` throws.
  const [group] = selectedLiveGroups(app.editor, isInterlace);
  app.editor!.select([group.id]);
  app.setTool('interlace');
}
