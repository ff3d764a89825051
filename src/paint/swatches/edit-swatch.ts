/*
 * Runs the dialogs that edit a swatch or rename a color group, and writes the results to the
 * document. While the swatch dialog is open, its changes go into a preview transaction that is
 * either committed as one undo step or disposed of. For global solid colors, linked artwork
 * follows along: paths chosen for repainting are only drawn differently, and the swatch update is
 * told to leave them to that. On closing, the repaint is removed first, then the final patch is
 * applied in full.
 */
import { changedMembers } from '../../base/changed-members';
import { loadOnce } from '../../base/load-once';
import type { Node, Swatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import { repaintablePaths } from '../../core/render/repaint';
import { chosenColor } from '../../engines/paint/chosen-color';
import { nodePaints } from '../../engines/paint/node-paints';
import { repointPaint } from '../../engines/paint/swatch-link';
import { linkedSwatchIds, swatchUsageCount } from '../../engines/paint/swatch-uses';
import { renameColorGroup, swatchById, swatchGroupsOf, updateSwatch } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import type { SwatchOptionsResult } from './swatch-options-dialog';

/**
 * The dialog's module is imported when a swatch is first edited or created, not at startup.
 */
const dialog = loadOnce(() => import('./swatch-options-dialog'));

/**
 * Opens the options of a swatch. Artwork linked to a global color shows a live preview. The result is one
 * undo step.
 */
export async function editSwatch(app: App, id: string): Promise<void> {
  const { editor } = app;
  const swatch = editor && swatchById(editor.doc, id);
  if (!editor || !swatch) return;
  const { doc } = editor;
  const { openSwatchOptions } = await dialog();
  const preview = new PreviewTransaction(doc, 'Swatch Options');
  const show = (patch: Partial<Swatch>) => preview.show(() => updateSwatch(doc, id, patch));
  const previews = swatch.global && swatch.paint.type === 'solid';
  // Looks at all paints of a node, as one may link to several swatches, for example through
  // gradient stops.
  const uses = (node: Node) => nodePaints(node).some(paint => linkedSwatchIds(paint).includes(id));
  // With many paths, only their drawing changes until the dialog closes.
  const drawn = previews ? repaintablePaths(editor, [...doc.nodes.values()].filter(uses)) : new Set<string>();
  // Holds the latest request from the dialog. Several changes within one frame overwrite each
  // other, and only the last is shown. Null means that there is nothing to preview.
  let wanted: Paint | null = null;
  const showWanted = (): void => {
    const paint = wanted;
    // Passes `drawn` along, so that these nodes are handled by the repaint below. The final
    // `show(patch)` leaves it out.
    if (paint) preview.show(() => updateSwatch(doc, id, { paint }, drawn));
    else preview.clear();
    const shown = paint && { ...swatch, paint };
    // Replaces links to this swatch only. For other ids the lookup returns undefined.
    const change = (each: Paint) => repointPaint(each, linked => (linked === id ? shown : undefined));
    if (drawn.size) editor.setRepaint(paint && { ids: drawn, change });
  };
  // A scheduled frame can still fire after the dialog has closed, when the preview must not be
  // touched again.
  const showSoon = oncePerFrame(() => !preview.disposed && showWanted());
  const onPreview = (shown: SwatchOptionsResult | null) => {
    wanted = shown?.paint ?? null;
    showSoon();
  };
  // Without `onPreview`, the dialog has nothing to report to, so swatches that aren't global solid
  // colors change only on confirmation.
  const result = await openSwatchOptions(app, { swatch, ...(previews && { onPreview }) });
  editor.setRepaint(null);
  if (result) {
    // Both sides are normalized before comparing. Otherwise a `global` of false against a missing
    // one would count as a change and create an undo step.
    const patch = changedMembers(asStored(swatch), asStored(result));
    show(patch);
    // Don't create an undo step if nothing changed.
    const isChanged = Object.keys(patch).length > 0;
    // The order of the conditions matters: `commit` runs only if something changed, and the
    // message appears only if it succeeded and a swatch that was already global is in use.
    if (isChanged && preview.commit() && swatch.global && swatchUsageCount(doc, id))
      app.notify(`Updated objects using "${result.name}".`, { polite: true });
  }
  // Also reached after canceling, where it drops the preview. It comes before the pattern command,
  // which should start from a document without an open preview.
  preview.dispose();
  if (result?.action === 'editPattern' && result.paint.type === 'pattern')
    await app.commands.run('pattern.edit', { patternId: result.paint.id });
}

/** Returns the editable fields of a swatch as they are stored. */
function asStored({ name, paint, global, spot, mode }: Swatch | SwatchOptionsResult): Partial<Swatch> {
  // Only solid paints have a color mode, taken from the swatch, then from its paint, then `rgb`. A
  // spot color is stored as global too: `spot: true` without `global` gives true for both, and
  // false flags become undefined.
  const isPlain = paint.type === 'solid';
  return {
    name,
    paint: isPlain ? { type: 'solid', ...chosenColor(paint) } : paint,
    global: global || spot || undefined,
    spot: spot || undefined,
    mode: isPlain ? (mode ?? paint.mode ?? 'rgb') : undefined,
  };
}

/** Renames a color group in a dialog. */
export async function renameGroup(app: App, id: string): Promise<void> {
  const { editor } = app;
  const group = editor && swatchGroupsOf(editor.doc).find(each => each.id === id);
  if (!group) return;
  const values = await app.dialogs.form<{ name: string }>({
    title: 'Color Group Options',
    fields: [{ key: 'name', label: 'Name', type: 'text', value: group.name }],
  });
  // Canceling gives undefined and a blank name gives an empty string. Both leave the group as it
  // is.
  const name = values?.name.trim();
  if (name) editor.doc.transact('Rename Color Group', () => renameColorGroup(editor.doc, id, name));
}
