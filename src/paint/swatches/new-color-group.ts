/*
 * Asks for a name and, if needed, a source, then adds a color group in one transaction. The colors
 * of the selected artwork are collected before the dialog opens and used as they were then. The
 * source is asked for only when there are both swatches and artwork colors to choose from.
 */
import { addColorGroup, swatchGroupsOf } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { collectChosenColors, selectedColorTargets } from '../recolor/recolor-nodes';
import { colorSwatch } from './add-colors';

interface GroupForm {
  name: string;
  from?: 'swatches' | 'art';
}

/**
 * Creates a color group from the given swatches or from the colors of the selected artwork. Returns its id,
 * or null if it was canceled.
 */
export async function newColorGroup(app: App, swatchIds: readonly string[]): Promise<string | null> {
  const { editor } = app;
  if (!editor) return null;
  const { doc } = editor;
  const colors = collectChosenColors(selectedColorTargets(editor));
  if (!swatchIds.length && !colors.length) {
    app.notify('Select swatches or artwork to make a color group.');
    return null;
  }
  // With two groups in the document, this proposes "Color Group 3".
  const name = `Color Group ${swatchGroupsOf(doc).length + 1}`;
  const fields: FormField<GroupForm>[] = [{ key: 'name', label: 'Name', type: 'text', value: name }];
  if (swatchIds.length && colors.length)
    fields.push({
      key: 'from',
      label: 'Create From',
      type: 'radio',
      value: 'swatches',
      options: [
        { value: 'swatches', label: 'Selected Swatches' },
        { value: 'art', label: 'Selected Artwork' },
      ],
    });
  const answer = await app.dialogs.form<GroupForm>({ title: 'New Color Group', fields });
  // The user may have switched documents while the dialog was open, so the result is dropped in
  // that case.
  if (!answer || app.editor !== editor) return null;
  // Without the radio field `from` is undefined, and the source follows from whether swatches were
  // given.
  const isFromArt = answer.from === 'art' || !swatchIds.length;
  return doc.transact('New Color Group', () =>
    addColorGroup(doc, answer.name.trim(), isFromArt ? { paints: colors.map(colorSwatch) } : { swatchIds }),
  );
}
