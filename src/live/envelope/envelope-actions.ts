/*
 * Carries out the commands for the selected envelopes. Each function takes its targets from the
 * current selection and leaves the change itself to the envelope operations, which run in a
 * transaction, a held step or `dissolveGroups`. Release and expand are asynchronous and fix their
 * ids before they wait. The others finish at once, and do nothing without an editor or a suitable
 * selection.
 */
import type { Document } from '../../core/document/document';
import { artworkSettled } from '../../core/live/settled-artwork';
import { changeInStep } from '../../editing/operations/held-step';
import type { App } from '../../shell/app/app';
import { announce } from '../../shell/ui/notices/announce';
import { dissolveGroups } from '../dissolve-groups';
import { expandEnvelope, makeEnvelope, releaseEnvelope, setEditingContents } from './envelope-operations';
import { type EnvelopeNode, isEditingEnvelopeContents } from './envelope-records';
import {
  distortableSelection,
  newEnvelopeOptions,
  openedIn,
  selectedEnvelopes,
  singleSelectedEnvelope,
} from './selected-envelopes';

/**
 * Distorts the selected objects to fit the shape of the topmost one. Returns false if that isn't possible.
 */
export function makeWithTopObject(app: App): boolean {
  const { editor } = app;
  if (!editor) return false;
  const options = newEnvelopeOptions(app.prefs);
  const made = editor.doc.transact('Make with Top Object', () => {
    const id = makeEnvelope(editor, distortableSelection(editor), { mode: 'top', options });
    if (id) editor.select([id]);
    return id;
  });
  if (!made) app.notify('Select a path on top of the objects to distort.');
  return !!made;
}

/**
 * Expects an open editor. The ids are collected up front because releasing changes the very nodes
 * that the selection refers to.
 */
export async function releaseEnvelopes(app: App): Promise<void> {
  const editor = app.editor!;
  const { doc } = editor;
  const ids = selectedEnvelopes(editor).map(({ id }) => id);
  await dissolveGroups(app, 'Release Envelope', ids, id => releaseEnvelope(doc, id));
}

export async function expandEnvelopes(app: App): Promise<void> {
  const editor = app.editor!;
  const { doc } = editor;
  const ids = selectedEnvelopes(editor).map(({ id }) => id);
  // Expanding turns the generated artwork into nodes, so that artwork must be settled first. The
  // ids were taken before this wait, so selecting something else meanwhile doesn't change what is
  // expanded.
  await artworkSettled(doc, ids);
  await dissolveGroups(app, 'Expand Envelope', ids, id => expandEnvelope(doc, id) ?? []);
}

/**
 * Switches the selected envelopes between editing their contents and their shape. Returns false if no
 * envelope is selected.
 */
export function toggleEditContents(app: App, on?: boolean): boolean {
  const { editor } = app;
  const envelopes = selectedEnvelopes(editor);
  if (!editor || !envelopes.length) return false;
  // Without `on`, a mixed selection goes to contents: if one of two envelopes is already open,
  // `every` gives false and both end up open. Only when all are open does the call switch them
  // back.
  const edits = on ?? !envelopes.every(isEditingEnvelopeContents);
  for (const { id } of envelopes) openedIn(editor)[edits ? 'add' : 'delete'](id);
  editor.doc.transact(edits ? 'Edit Contents' : 'Edit Envelope', () => {
    for (const { id } of envelopes) setEditingContents(editor.doc, id, edits);
    editor.select(envelopes.map(({ id }) => id));
  });
  announce(edits ? 'Editing the envelope contents' : 'Editing the envelope');
  return true;
}

/** Changes the selected envelope. With `live`, repeated changes are combined into one undo step. */
export function editSingleEnvelope(
  app: App,
  label: string,
  change: (doc: Document, envelope: EnvelopeNode) => void,
  live = false,
): void {
  const { editor } = app;
  const envelope = singleSelectedEnvelope(editor);
  if (!editor || !envelope) return;
  // The key ties repeated changes together: envelope `e1` with the label `Bend` gives
  // `envelope-e1-Bend`, so another label or envelope starts a step of its own.
  const key = live ? `envelope-${envelope.id}-${label}` : null;
  changeInStep(editor.doc, label, key, () => change(editor.doc, envelope));
}
