import { isEqual } from '../../base/equal';
import type { Swatch } from '../../core/document/node';
import type { App } from '../../shell/app/app';
import { swatchUsageCount } from './swatch-uses';
import { renameColorGroup, swatchById, swatchGroupsOf, updateSwatch } from './swatches';

/** Edits a swatch in its dialog. What follows a global colour shows it live, and all of it is one undo step. */
export async function editSwatch(app: App, id: string): Promise<void> {
  const { editor } = app;
  const swatch = editor && swatchById(editor.doc, id);
  if (!editor || !swatch) return;
  const { doc } = editor;
  const { openSwatchOptions } = await import('./swatch-options-dialog');
  const tx = doc.begin('Swatch Options');
  try {
    const previews = swatch.global && swatch.paint.type === 'solid';
    const result = await openSwatchOptions(app, {
      swatch,
      ...(previews && { onPreview: shown => updateSwatch(doc, id, { paint: shown?.paint ?? swatch.paint }) }),
    });
    if (!result) return;
    const { name, paint, global, spot, mode } = result;
    const patch: Partial<Swatch> = {
      name,
      paint,
      global: global || undefined,
      spot: spot || undefined,
      mode: paint.type === 'solid' ? mode : undefined,
    };
    updateSwatch(doc, id, patch);
    const looks = (each: Swatch | undefined) => ({ mode: 'rgb', ...each });
    if (!isEqual(looks(swatch), looks(swatchById(doc, id)))) {
      tx.commit();
      if (swatch.global && swatchUsageCount(doc, id))
        app.notify(`Updated objects using "${name}".`, { polite: true });
    }
    if (result.action === 'editPattern' && paint.type === 'pattern')
      await app.commands.run('pattern.edit', { patternId: paint.id });
  } finally {
    // Does nothing once the step is committed. One that changed nothing is none.
    tx.cancel();
  }
}

/** Asks for another name of a colour group. */
export async function editColorGroup(app: App, id: string): Promise<void> {
  const { editor } = app;
  const group = editor && swatchGroupsOf(editor.doc).find(each => each.id === id);
  if (!group) return;
  const values = await app.dialogs.form({
    title: 'Color Group Options',
    fields: [{ key: 'name', label: 'Name', type: 'text', value: group.name }],
  });
  const name = String(values?.name ?? '').trim();
  if (name) editor.doc.transact('Rename Color Group', () => renameColorGroup(editor.doc, id, name));
}
