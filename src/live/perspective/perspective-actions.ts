import type { Editor } from '../../core/editor/editor';
import { artworkSettled } from '../../core/live/settled-artwork';
import type { App } from '../../shell/app/app';
import { dissolveGroups } from '../dissolve-groups';
import { attachToPlane } from './attach-to-plane';
import { movePlaneToMatch } from './move-plane';
import { releaseWithPerspective } from './release-perspective';
import { activePlane, setPerspectiveView } from './view-state';

export { defineGridDialog } from './define-grid-dialog';
export { editPerspectiveText } from './edit-text';
export {
  applyPerspectivePreset,
  planePositionDialog,
  saveGridAsPreset,
  selectPerspectiveType,
} from './grid-actions';
export { perspectivePresetsDialog } from './presets-dialog';

/** Attaches the selected objects to the active plane. */
export function attachSelection(editor: Editor): void {
  const plane = activePlane(editor);
  if (!plane) return;
  const { doc } = editor;
  doc.transact('Attach to Active Plane', () =>
    editor.select(attachToPlane(doc, editor.topSelection(), plane)),
  );
}

/** Expands perspective groups to plain artwork that looks the same. */
export async function releaseSelection(app: App, ids: readonly string[]): Promise<void> {
  const editor = app.editor!;
  const { doc } = editor;
  const others = editor.topSelection().filter(id => !ids.includes(id));
  await artworkSettled(doc, ids);
  await dissolveGroups(app, 'Release with Perspective', [...others, ...ids], id =>
    ids.includes(id) ? releaseWithPerspective(doc, [id]) : id,
  );
}

/** Moves the plane of the grid to the position of a group, and makes it the active plane. */
export function matchPlane(editor: Editor, id: string): void {
  const { doc } = editor;
  const plane = doc.transact('Move Plane to Match Object', () => movePlaneToMatch(doc, id));
  if (plane) setPerspectiveView(editor, { visible: true, plane });
}
