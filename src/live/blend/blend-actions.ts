/*
 * Runs the blend commands by wrapping the functions that edit blends in named transactions. Some
 * commands take their targets from the selection and leave the result selected; the reversing ones
 * and `changeBlends` work on the ids they are given. `changeBlends` opens no transaction, so its
 * caller has to supply one.
 */
import type { Editor } from '../../core/editor/editor';
import { artworkSettled } from '../../core/live/settled-artwork';
import { dissolve } from '../../editing/operations/grouping';
import { selectedObjects } from '../../editing/operations/selected-objects';
import type { App } from '../../shell/app/app';
import { dissolveGroups } from '../dissolve-groups';
import {
  expandBlendGroup,
  makeBlendGroup,
  replaceSpine,
  reverseBlendStack,
  reverseSpine,
} from './blend-operations';
import { type BlendOptions, blendOptionsOf, currentBlendOptions } from './blend-options';
import { blendAndSpineSelection, selectedBlendGroups } from './selected-blends';

/** The blend commands. Each one is a single undo step. */

export function makeBlend(app: App, ids = selectedObjects(app.editor!)): void {
  const editor = app.editor!;
  const objects = ids.filter(id => editor.doc.get(id)?.type !== 'layer');
  // Returns before the transaction starts, so nothing is recorded when fewer than two objects
  // remain without the layers.
  if (objects.length < 2) return;
  editor.doc.transact('Make Blend', () =>
    editor.select([makeBlendGroup(editor, objects, currentBlendOptions(app))]),
  );
}

export function releaseBlends(editor: Editor): void {
  const { doc } = editor;
  const blends = selectedBlendGroups(editor);
  // `dissolve` returns the ids of the released objects, which become the selection.
  doc.transact('Release Blend', () => editor.select(dissolve(doc, blends)));
}

export async function expandBlends(app: App): Promise<void> {
  const editor = app.editor!;
  const blends = selectedBlendGroups(editor);
  // Expanding turns the artwork generated at that moment into real objects, so it has to wait
  // until the artwork has settled. The blends were looked up before the wait, so a later change of
  // selection does not alter the targets.
  await artworkSettled(editor.doc, blends);
  await dissolveGroups(app, 'Expand Blend', blends, id => {
    expandBlendGroup(editor.doc, id);
    return id;
  });
}

export function replaceBlendSpine(editor: Editor): void {
  const selected = blendAndSpineSelection(editor);
  if (!selected) return;
  const { blend, path } = selected;
  editor.doc.transact('Replace Spine', () => {
    replaceSpine(editor.doc, blend.id, path.id);
    editor.select([blend.id]);
  });
}

export function reverseBlendSpines({ doc }: Editor, ids: readonly string[]): void {
  doc.transact('Reverse Spine', () => {
    // `reverseSpine` leaves a blend with fewer than two key objects as it is.
    for (const id of ids) reverseSpine(doc, id);
  });
}

export function reverseBlendStacks({ doc }: Editor, ids: readonly string[]): void {
  doc.transact('Reverse Front to Back', () => {
    for (const id of ids) reverseBlendStack(doc, id);
  });
}

/** Changes the options of blends. Must run inside a transaction. */
export function changeBlends({ doc }: Editor, ids: readonly string[], change: Partial<BlendOptions>): void {
  // Stores the complete options: changing only `steps` to 3 on a blend with an empty record also
  // writes `distance: 20` and the other defaults.
  for (const id of ids) doc.update(id, { blend: { ...blendOptionsOf(doc.get(id)), ...change } });
}
