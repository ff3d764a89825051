/*
 * Runs the dialogs for editing a document brush and for editing the settings that strokes
 * override. Both flows open a preview transaction, show edits in it while the dialog is open, and
 * dispose of it in a `finally`. `brushOptionsFlow` then writes its result in a separate
 * transaction, after asking what to do with strokes that use the brush. `strokeOptionsFlow`
 * commits the preview itself and stores just the settings that differ from the brush.
 */
import { changedMembers } from '../../base/changed-members';
import { deepEqual } from '../../base/equal';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import { changeAppearanceItem } from '../../effects/appearance/edit-appearance';
import type { Brush, BrushOverrides } from '../../engines/brushes/brush';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { setCurrentBrush } from '../brush-state';
import { brushTargets, targetedStrokeItem } from '../brush-targets';
import { findBrush, nodesUsingBrush, resolveBrush, uniqueBrushName } from '../document-brushes';
import {
  cloneBrush,
  exchangeBrush,
  insertBrush,
  replaceBrush,
  setBrushOverrides,
  withOverrides,
} from '../edit-brushes';
import { brushOptionsDialog, brushTypeLabel, strokeSettingsDialog } from './brush-options-dialog';
import { selectionArt } from './new-brush';

/**
 * Edits a brush of the document and asks how to handle strokes that use it. Returns whether the user
 * confirmed.
 */
export async function brushOptionsFlow(app: App, id: string): Promise<boolean> {
  const { editor } = app;
  const brush = editor && findBrush(editor.doc, id);
  if (!brush) return false;
  const { doc } = editor;
  const users = nodesUsingBrush(doc, id);
  const preview = new PreviewTransaction(doc, 'Brush Options');
  // Edits that lead back to the original settings clear the preview instead of showing an equal
  // brush.
  const show = (edited: Brush | null): void => {
    if (edited && !deepEqual(edited, brush)) preview.show(() => replaceBrush(doc, edited));
    else preview.clear();
  };
  // Previewing is pointless if no object uses the brush, and not offered in a read-only document.
  // The preview is disposed of even if the dialog fails, and before the real change is made below.
  const edited = await brushOptionsDialog(app, brush, {
    selectionArt: selectionArt(editor).art,
    onPreview: users.length && !doc.readOnly ? show : undefined,
  }).finally(() => preview.dispose());
  if (!edited) return false;
  // Confirming without a change counts as confirmed, but asks nothing and creates no transaction.
  if (deepEqual(edited, brush)) return true;
  const selected = users.filter(user => isInTopSelection(editor, user));
  // Without users there is nothing to decide, so the brush is simply updated.
  const answer = users.length ? await brushChangeDialog(app, users.length, selected.length) : 'apply';
  if (!answer) return false;
  doc.transact('Brush Options', () => {
    if (answer === 'apply') {
      // Only the changed members are laid over the brush as it is in the document now, not as it
      // was when the dialog opened. If just the size was edited, a name changed in the meantime
      // survives.
      replaceBrush(doc, { ...(findBrush(doc, id) ?? brush), ...changedMembers(brush, edited) } as Brush);
      return;
    }
    // If the user did not rename the brush, the copy is called after the original, such as “Ink
    // copy”; `uniqueBrushName` then settles clashes.
    const name = edited.name === brush.name ? `${brush.name} copy` : edited.name;
    const copy = insertBrush(doc, cloneBrush(edited, uniqueBrushName(doc, name)), id);
    // With `leave`, no stroke changes and the new settings live on in the copy alone. With
    // `selected`, the selected users move to the copy. Either way the copy becomes the current
    // brush.
    if (answer === 'selected') exchangeBrush(doc, selected, id, copy.id);
    setCurrentBrush(app, copy.id);
  });
  return true;
}

/** Asks how to handle strokes that use a changed brush. */
async function brushChangeDialog(
  app: App,
  users: number,
  selected: number,
): Promise<'apply' | 'leave' | 'selected' | null> {
  // Applying to selected strokes is offered only if they are a real part of the users. With 3
  // users and 3 selected it would equal applying to all, and with 0 selected it would do nothing.
  const some = selected > 0 && selected < users;
  const message =
    `${users} ${users === 1 ? 'object uses' : 'objects use'} this brush. Update them with the new settings, ` +
    'or leave them as they are (the new settings become a new brush)?' +
    (some
      ? ` ${selected} of them ${selected === 1 ? 'is' : 'are'} selected and can take the new settings alone.`
      : '');
  const answer = await app.dialogs.open({
    title: 'Brush Change',
    className: 'message',
    body: buildElement('p', message),
    buttons: [
      { label: 'Cancel', left: true },
      { label: 'Leave Strokes', value: 'leave' },
      ...(some ? [{ label: 'Apply to Selected Strokes', value: 'selected' }] : []),
      { label: 'Apply to Strokes', value: 'apply', primary: true },
    ],
  });
  return (answer as 'apply' | 'leave' | 'selected' | undefined) ?? null;
}

/** Edits the settings that the selected strokes override. Returns whether they were applied. */
export async function strokeOptionsFlow(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { doc } = editor;
  // A targeted stroke item in the appearance takes precedence over the selected strokes.
  // Otherwise, strokes whose brush is not in the document are skipped, and the first one left
  // supplies the initial settings.
  const targeted = targetedStrokeItem(editor);
  const strokes = targeted ? [] : brushTargets(editor).filter(({ brush }) => findBrush(doc, brush?.id));
  const first = targeted?.item ?? strokes[0];
  const brush = first && resolveBrush(doc, first);
  if (!brush) {
    app.notify('Select a path painted with a brush.');
    return false;
  }
  const label = 'Stroke Options';
  // `plain` is the document's brush, against which overrides are measured, while `brush` is the
  // one resolved for the first stroke, which fills the dialog. Mixing them up would store wrong
  // overrides.
  const plain = findBrush(doc, brush.id)!;
  // Selected strokes with a different brush are left alone, since the settings may not fit its
  // type.
  const alike = strokes.filter(stroke => stroke.brush!.id === brush.id).map(({ id }) => id);
  const preview = new PreviewTransaction(doc, label);
  // Compares with both brushes. Say `flipAlong` is false in `plain` and overridden to true on the
  // stroke: choosing false differs from `brush`, so it is previewed, yet equals `plain`, so it is
  // left out of `own`.
  const show = (settings: BrushOverrides | null): void => {
    if (!settings || isUnchanged(settings, brush)) {
      preview.clear();
      return;
    }
    // Only differing settings are stored, so that the others still follow the brush.
    const own = differing(settings, plain);
    preview.show(() => {
      if (!targeted) setBrushOverrides(doc, alike, own);
      else
        changeAppearanceItem(editor, targeted.index, { brush: ref => ref && withOverrides(ref, own) }, label);
    });
  };
  try {
    const settings = await strokeSettingsDialog(app, brush, {
      title: `${label} (${brushTypeLabel(brush)})`,
      onPreview: doc.readOnly ? undefined : show,
    });
    if (!settings) return false;
    // Shows the final settings once more, so that the commit does not depend on what the last
    // preview contained.
    show(settings);
    preview.commit();
    return true;
  } finally {
    preview.dispose();
  }
}

function isUnchanged(settings: BrushOverrides, brush: Brush): boolean {
  return !Object.keys(differing(settings, brush)).length;
}

/** Returns the settings that differ from those of a brush. */
function differing(settings: BrushOverrides, brush: Brush): BrushOverrides {
  // Only keys present in `settings` are compared, by value rather than by identity, so equal
  // objects do not count as a difference.
  const fields = brush as unknown as Record<string, unknown>;
  return Object.fromEntries(
    Object.entries(settings).filter(([key, value]) => !deepEqual(value, fields[key])),
  );
}

/**
 * An object inside a selected group counts as selected too, because its ancestors are checked.
 */
function isInTopSelection({ doc, selection }: Editor, id: string): boolean {
  return selection.has(id) || doc.ancestors(id).some(each => selection.has(each.id));
}
