/*
 * Runs the perspective grid dialog, from the starting settings through live preview to the stored
 * grid. The grid found on opening fixes the position for the previews and for the final result.
 * Edits pass through the form and its validity check before they reach the preview, and OK uses
 * the same check. The preview is disposed before anything is committed, so the stored change forms
 * its own transaction.
 */
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { fieldsLike } from '../../shell/ui/recorded-answer';
import { GridForm, settingsProblem } from './define-grid-form';
import { docPerspectiveGrid, hasStoredGrid } from './document-grid';
import { allPerspectivePresets, savePerspectivePreset, suggestedPresetName } from './grid-presets';
import {
  gridFromSettings,
  type PerspectiveGrid,
  type PerspectiveSettings,
  PLANE_COLORS,
  settingsFromGrid,
} from './perspective-grid';
import { storeGrid } from './store-grid';
import { perspectiveViewState, setPerspectiveView } from './view-state';

const TITLE = 'Define Perspective Grid';

/**
 * Opens the grid settings with a preview on the canvas. With `commit`, the grid is stored in the document;
 * otherwise the settings are only returned.
 */
export async function defineGridDialog(
  app: App,
  initial?: Partial<PerspectiveSettings>,
  commit = true,
): Promise<PerspectiveSettings | undefined> {
  const { editor, prefs } = app;
  if (!editor) return undefined;
  const { doc } = editor;
  // Read before any preview stores a grid, since a preview changes what `docPerspectiveGrid` would
  // return.
  const start = docPerspectiveGrid(doc);
  const wasVisible = perspectiveViewState(editor).visible;
  const current = settingsFromGrid(start);
  // Later spreads win: `initial` over the document's grid, with the document's unit in between
  // while no grid is stored. Colors are merged plane by plane, so giving one color keeps the
  // others.
  const settings = {
    ...current,
    ...(!hasStoredGrid(doc) && { units: doc.root.units || 'pt' }),
    ...initial,
    colors: { ...PLANE_COLORS, ...current.colors, ...initial?.colors },
  };
  // No preview runs inside an open transaction or on a read-only document; the dialog still opens,
  // hence the optional calls on `preview`.
  const preview = doc.tx || doc.readOnly ? null : new PreviewTransaction(doc, TITLE);
  const error = buildElement('p.form-error', { role: 'alert' });

  const form = new GridForm({
    settings,
    pageUnit: doc.root.units || 'pt',
    presetNames: allPerspectivePresets(prefs).map(({ name }) => name),
    onSavePreset: () => savePreset(),
  });
  const show = (): boolean => {
    // Goes before `read`, because a changed unit replaces the spacing control that `read` looks
    // at.
    form.refresh();
    const wanted = form.read();
    const problem = settingsProblem(wanted);
    error.textContent = problem;
    // Invalid settings leave the last valid preview on the canvas.
    if (!problem) preview?.show(() => storeGrid(doc, definedGrid(editor, wanted, start)));
    return !problem;
  };
  const savePreset = async (): Promise<void> => {
    const wanted = form.read();
    if (settingsProblem(wanted)) return;
    const name = await askPresetName(app, suggestedPresetName(prefs, wanted.type));
    if (!name) return;
    try {
      form.addPreset(savePerspectivePreset(prefs, name, wanted));
    } catch (failure) {
      error.textContent = (failure as Error).message;
    }
  };
  const changed = (event: Event): void => {
    // Choosing a preset fills the form, while any other edit clears the preset choice, as the
    // values may no longer match it.
    if (form.isPresetChoice(event)) {
      const chosen = allPerspectivePresets(prefs).find(({ name }) => name === form.preset);
      if (chosen) form.write(chosen.settings);
    } else form.preset = '';
    show();
  };
  const body = buildElement('div.dialog-form', form.el, error);
  body.addEventListener('input', changed);
  body.addEventListener('change', changed);
  form.preset = initial?.name ?? '';

  // `read` omits `third` unless the type is 'three', so a point is filled in here to describe that
  // field for the other types too.
  const { name: _, third = { x: 0, y: 1200 }, ...others } = form.read();
  const answer = (await app.dialogs.open({
    title: TITLE,
    body,
    fields: fieldsLike({ ...others, third }, { scale: [1e-6, 1e6], cell: [1, 1e4], distance: [1, 1e6] }),
    hasPreview: true,
    buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: () => form.read(), validate: show }],
    onOpen() {
      setPerspectiveView(editor, { visible: true });
      show();
    },
  })) as PerspectiveSettings | undefined;
  preview?.dispose();
  if (answer && commit) {
    doc.transact(TITLE, () => storeGrid(doc, definedGrid(editor, answer, start)));
    setPerspectiveView(editor, { visible: true });
  } else setPerspectiveView(editor, { visible: wasVisible });
  return answer ?? undefined;
}

/** Returns the grid for some settings, at the position of the document's current grid. */
export function definedGrid(
  editor: Editor,
  settings: Partial<PerspectiveSettings>,
  before = docPerspectiveGrid(editor.doc),
): PerspectiveGrid {
  return gridFromSettings(settings, editor.artboard() ?? editor.doc.artboards[0], before);
}

export async function askPresetName(app: App, suggested: string): Promise<string | undefined> {
  const answer = await app.dialogs.form<{ name: string }>({
    title: 'Save Grid as Preset',
    okLabel: 'Save',
    fields: [{ key: 'name', label: 'Preset name', type: 'text', value: suggested }],
  });
  // A name of spaces trims to an empty string and counts as no answer, like a cancelled dialog.
  return answer?.name.trim() || undefined;
}
