import { UserError } from '../../base/user-error';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { rectCorners } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { applyMatrix, IDENTITY_MATRIX } from '../../core/geometry/matrix';
import { changeInStep } from '../../editing/operations/held-step';
import type { App } from '../../shell/app/app';
import { dissolveGroups } from '../dissolve-groups';
import { setEditingContents } from '../envelope/envelope-operations';
import { openedIn } from '../envelope/selected-envelopes';
import { makeMockup, releaseMockup, setMockupQuad } from './mockup-operations';
import {
  isEditingMockupArt,
  isMockup,
  type MockupNode,
  mockupParts,
  selectedMockups,
  singleSelectedMockup,
} from './mockup-records';
import { orderQuadCorners } from './quad';

export { effectsWithLevel } from './art-light';
export { expandMockup } from './mockup-operations';

/**
 * Returns the selected objects for a new mockup: the largest image as the photo, and everything else as
 * artwork.
 */
export function mockupCandidates(editor: Editor | null): { photo: string; art: string[] } | null {
  if (!editor || editor.doc.readOnly) return null;
  const { doc } = editor;
  const nodes = editor.topSelection().flatMap(id => {
    const node = doc.get(id)!;
    const isTaken = [node, ...doc.ancestors(id)].some(isMockup);
    return node.type === 'layer' || doc.isLocked(id) || isTaken ? [] : node;
  });
  const size = (index: number) => {
    const { w = 0, h = 0 } = geometricBounds(doc, nodes[index]) ?? {};
    return w * h;
  };
  const [photo] = [...nodes.keys()]
    .filter(index => nodes[index].type === 'image')
    .sort((a, b) => size(b) - size(a));
  if (photo === undefined || nodes.length < 2) return null;
  return { photo: nodes[photo].id, art: nodes.toSpliced(photo, 1).map(({ id }) => id) };
}

export function makeMockupCommand(app: App): string {
  const { editor } = app;
  const chosen = mockupCandidates(editor);
  if (!editor || !chosen) throw new UserError('Select artwork and a placed photo to make a mockup.');
  const made = editor.doc.transact('Make Mockup', () => {
    const id = makeMockup(editor, chosen.photo, chosen.art);
    if (!id) throw new UserError('The artwork could not be placed on the photo.');
    editor.select([id]);
    return id;
  });
  app.notify('Drag the corner handles to place the art on the photo, or use Detect Surface.');
  return made;
}

export async function releaseMockupsCommand(app: App): Promise<void> {
  const { doc } = app.editor!;
  const ids = selectedMockups(app.editor).map(({ id }) => id);
  await dissolveGroups(app, 'Release Mockup', ids, id => releaseMockup(doc, id));
}

/**
 * Isolates the artwork of the selected mockup for editing, or ends that. Returns false if there is no
 * artwork.
 */
export async function toggleMockupArtEditing(app: App, on?: boolean): Promise<boolean> {
  const { editor } = app;
  const mockup = singleSelectedMockup(editor);
  const art = mockup && mockupParts(editor!.doc, mockup).art;
  if (!editor || !art) return false;
  const { doc } = editor;
  const edits = on ?? !isEditingMockupArt(doc, mockup);
  if (!edits) {
    openedIn(editor).delete(art.id);
    doc.transact(FINISH, () => setEditingContents(doc, art.id, false));
    if (isIsolatedIn(editor, art.id)) await app.commands.run('object.exitIsolation');
    if (doc.has(mockup.id)) editor.select([mockup.id]);
    return true;
  }
  if (!isEditingMockupArt(doc, mockup)) openedIn(editor).add(art.id);
  doc.transact('Edit Mockup Art', () => setEditingContents(doc, art.id, true));
  await app.commands.run('object.isolate', { id: art.id });
  editor.select(art.children);
  app.notify('Editing the mockup art. Press Escape or choose Finish Editing when done.');
  return true;
}

const FINISH = 'Finish Editing Mockup Art';

/** Returns the mockup whose artwork is being edited in this window. */
export function mockupBeingEdited(editor: Editor | null): string | null {
  const art = editor && openedArt(editor).find(id => isIsolatedIn(editor, id));
  return art ? editor.doc.parentOf(art)!.id : null;
}

/** Returns the mockup artwork that was opened for editing in this window. */
const openedArt = (editor: Editor) => [...openedIn(editor)].filter(id => isMockup(editor.doc.parentOf(id)));

/** Ends editing of artwork that was opened in this window but is no longer isolated. */
export function finishMockupEditingOnExit(editor: Editor): void {
  const { doc } = editor;
  const left = openedArt(editor).filter(id => !isIsolatedIn(editor, id));
  for (const id of left) openedIn(editor).delete(id);
  const open = left.filter(id => doc.get(id)?.live?.editing === 'contents');
  if (!open.length || doc.readOnly) return;
  doc.transact(FINISH, () => {
    for (const id of open) setEditingContents(doc, id, false);
  });
}

function isIsolatedIn({ doc, isolation }: Editor, id: string): boolean {
  return !!isolation && (isolation === id || doc.isAncestor(id, isolation));
}

/** Stretches the artwork over the whole photo. Keeps it upright on the page even if the photo is rotated. */
export function fitArtToPhoto(app: App): void {
  const { editor } = app;
  const mockup = singleSelectedMockup(editor);
  const photo = mockup && mockupParts(editor!.doc, mockup).photo;
  if (!photo) return;
  const { width: w, height: h, transform = IDENTITY_MATRIX } = photo;
  const corners = rectCorners({ x: 0, y: 0, w, h }).map(({ x, y }) => applyMatrix(transform, x, y));
  editMockup(app, 'Fit Art to Photo', (doc, { id }) => setMockupQuad(doc, id, orderQuadCorners(corners)));
}

/** Changes the selected mockup. `live` is true while a control is dragged, which becomes one undo step. */
export function editMockup(
  app: App,
  label: string,
  change: (doc: Document, mockup: MockupNode) => void,
  live = false,
): void {
  const { editor } = app;
  const mockup = singleSelectedMockup(editor);
  if (!editor || !mockup) return;
  const key = live ? `mockup-${mockup.id}-${label}` : null;
  changeInStep(editor.doc, label, key, () => change(editor.doc, mockup));
}
