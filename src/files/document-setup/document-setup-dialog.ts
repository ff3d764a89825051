/*
 * Builds the dialog from three independent sections and turns the answer into one change of the
 * document. The values are read once before the dialog opens and again on OK, and only the
 * differences go on to `documentSetupPatch`. A setting that the user left alone therefore keeps
 * what a collaborator gave it meanwhile.
 */
import { changedMembers } from '../../base/changed-members';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import { fieldsLike } from '../../shell/ui/recorded-answer';
import { type DocumentSetup, documentSetupPatch } from './document-setup-patch';
import {
  measureSection,
  type SetupSection,
  transparencySection,
  typeSection,
} from './document-setup-sections';
import './document-setup-dialog.css';

/** Edits the settings of a document in one undo step. Returns whether the user confirmed. */
export async function documentSetupDialog(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { doc } = editor;
  const editArtboards = app.toolClasses.has('artboard')
    ? buildElement('button.btn.small', { type: 'button' }, 'Edit Artboards')
    : null;
  const sections: SetupSection[] = [
    measureSection(editor, editArtboards),
    transparencySection(doc.root),
    typeSection(doc.root),
  ];
  const error = buildElement('p.form-error', { role: 'alert' });
  const validate = (): boolean => {
    // Once a mistake is found, the later sections aren't asked. Without one, the empty message
    // clears an earlier error.
    const mistake = sections.reduce<ReturnType<SetupSection['mistake']>>(
      (first, section) => first ?? section.mistake(),
      null,
    );
    error.textContent = mistake?.message ?? '';
    mistake?.input.focus();
    return !mistake;
  };
  const read = (): DocumentSetup => Object.assign({}, ...sections.map(section => section.read()));

  // The starting point for the comparison, so it must be read before the user can edit anything.
  const shown = read();
  const answer = await showDialog({
    title: 'Document Setup',
    className: 'document-setup',
    fields: fieldsLike(shown),
    body: buildElement(
      'div.dialog-form',
      buildElement(
        'div.setup-columns',
        sections.map(({ el }) => el),
      ),
      error,
    ),
    buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: read, validate }],
    onOpen: ({ close }) => {
      if (editArtboards) editArtboards.onclick = () => close('artboards');
    },
  });
  if (answer === 'artboards') app.setTool('artboard');
  if (!answer || answer === 'artboards') return false;
  const changed = changedMembers(shown, answer as DocumentSetup);
  const { artboard, width, height } = answer as DocumentSetup;
  // A new size needs all three members. If only the width goes from 100 to 300, `changed` lacks
  // the height and the artboard, and `documentSetupPatch` would skip the resize.
  const isSized = ['artboard', 'width', 'height'].some(name => name in changed);
  const patch = documentSetupPatch(doc.root, { ...changed, ...(isSized && { artboard, width, height }) });
  // An empty patch makes no undo step, though the answer still counts as confirmed.
  if (Object.keys(patch).length) doc.transact('Document Setup', () => doc.updateRoot(patch));
  return true;
}
