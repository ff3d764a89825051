/*
 * Runs the dialogs that make envelopes, reset them or change their options. The warp and mesh
 * dialogs first ask `targetsOf` what they act on, which also fixes the ids for as long as the
 * dialog is open. Each dialog then passes `openEnvelopeDialog` a description with its controls and
 * the way to apply their values. The same `apply` serves the preview and the final undo step, so
 * both give the same result. Values entered in one dialog become the starting values of later ones
 * through the preferences.
 */
import { changedMembers } from '../../base/changed-members';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import { previewToggle } from '../../effects/dialogs/custom-effect-dialog';
import {
  type FxControl,
  fxCheckbox,
  fxChecks,
  fxGroup,
  fxNumberField,
  fxRadioGroup,
  fxSlider,
} from '../../effects/dialogs/fx-controls';
import { warpOptionControls } from '../../effects/dialogs/warp-controls';
import { tellMissingOutlines } from '../../effects/tell-missing-outlines';
import type { WarpOptions } from '../../engines/distortion/effect-options';
import { normalizeWarp } from '../../engines/distortion/warp';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import { fieldsLike } from '../../shell/ui/recorded-answer';
import { contentsMeasurable } from './envelope-artwork';
import { MOST_LINES } from './envelope-meshes';
import { makeEnvelope, resetWithMesh, resetWithWarp, setEnvelopeOptions } from './envelope-operations';
import { type EnvelopeOptions, normalizeEnvelopeOptions } from './envelope-records';
import {
  allSelectedAreEnvelopes,
  distortableSelection,
  type MeshSettings,
  newEnvelopeOptions,
  selectedEnvelopes,
} from './selected-envelopes';

/**
 * Describes a dialog by its values `V`: `read` produces them, and `apply` and `remember` receive
 * them. `apply` runs for previews as well as for OK, so it should change nothing but the document.
 * `remember` runs only when values were entered.
 */
interface EnvelopeDialog<V> {
  title: string;
  /** Creates the controls, which call `changed` on each change. */
  build(changed: () => void): {
    elements: readonly HTMLElement[];
    read(): V;
    focus(): HTMLElement | undefined;
  };
  /** Applies the values and returns the ids to select. Missing if there is nothing to apply them to. */
  apply?(editor: Editor, values: V): readonly string[];
  /** Saves the entered values for the next time. */
  remember?(values: V): void;
}

/** Distorts the selected objects with a warp, or changes the warp of selected envelopes. */
export async function makeWithWarp(app: App): Promise<boolean> {
  // Waits until the contents can be measured, so that the first preview already has bounds to work
  // with.
  const targets = await targetsOf(app);
  if (!targets) return false;
  const [first] = selectedEnvelopes(app.editor);
  // Later members win: the warp of the first selected envelope overrides the stored one. If that
  // envelope has a mesh, the condition is false and spreading it adds nothing.
  const start = normalizeWarp({
    ...app.prefs.get('envelopeWarp'),
    ...(first?.live.mode === 'warp' && first.live.warp),
  });
  const warp = await openEnvelopeDialog<WarpOptions>(app, {
    title: targets.reset ? 'Reset with Warp' : 'Make with Warp',
    build: changed => warpOptionControls(start, changed),
    remember: entered => app.prefs.set('envelopeWarp', entered),
    // `targets.apply` uses the shape if it makes a new envelope, and the callback if it resets
    // existing ones.
    apply: (editor, warp) =>
      targets.apply(editor, { mode: 'warp', warp }, id => resetWithWarp(editor.doc, id, warp)),
  });
  return !!warp;
}

/** Like `makeWithWarp`, but with a mesh of rows and columns. */
export async function makeWithMesh(app: App): Promise<boolean> {
  const targets = await targetsOf(app);
  if (!targets) return false;
  const stored = app.prefs.get('envelopeMesh');
  // An envelope with a warp may have no mesh, in which case the fields start with the stored
  // numbers.
  const mesh = selectedEnvelopes(app.editor)[0]?.live.mesh;
  const settings = await openEnvelopeDialog<MeshSettings>(app, {
    title: targets.reset ? 'Reset with Mesh' : 'Make with Mesh',
    build(changed) {
      const keep = fxCheckbox({
        label: 'Keep the envelope shape',
        value: stored.maintain,
        onChange: changed,
      });
      const size = meshFields(mesh ?? stored, changed);
      return {
        elements: [...(targets.reset ? [keep.el] : []), size.el],
        // The checkbox is shown only for a reset, as a new envelope has no earlier shape to keep.
        // Otherwise `maintain` is reported as true.
        read: () => ({ ...size.read(), maintain: targets.reset ? keep.get() : true }),
        focus: size.focus,
      };
    },
    apply: (editor, { rows, cols, maintain }) =>
      targets.apply(editor, { mode: 'mesh', rows, cols }, id =>
        resetWithMesh(editor.doc, id, rows, cols, { maintain }),
      ),
    remember: entered => app.prefs.set('envelopeMesh', entered),
  });
  return !!settings;
}

/** Opens the options of the selected envelopes, or the defaults for new ones. */
export async function envelopeOptionsDialog(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const envelopes = selectedEnvelopes(editor);
  const [first] = envelopes;
  // Only a single envelope brings its mesh or warp into the dialog. With none or several, these
  // stay undefined and only the general options are shown.
  const { mode, mesh, warp } = (envelopes.length === 1 && first.live) || {};
  // With several envelopes, the controls show the options of the first one. `apply` later compares
  // the entered options with these.
  const before = first ? normalizeEnvelopeOptions(first.live.options) : newEnvelopeOptions(app.prefs);
  interface Values {
    options: EnvelopeOptions;
    size?: { rows: number; cols: number };
    warp?: WarpOptions;
  }
  const values = await openEnvelopeDialog<Values>(app, {
    title: 'Envelope Options',
    build(changed) {
      const options = envelopeOptionControls(before, changed);
      const size = mode === 'mesh' && mesh ? meshFields(mesh, changed) : null;
      const bend =
        mode === 'warp' ? warpOptionControls(normalizeWarp(warp), changed, { compact: true }) : null;
      const note = 'No envelope is selected: these options apply to new envelopes.';
      return {
        elements: [
          ...(first ? [] : [buildElement('p.form-description', note)]),
          ...options.elements,
          ...(size ? [size.el] : []),
          ...(bend ? [fxGroup('Warp', ...bend.elements.map(el => ({ el }))).el] : []),
        ],
        // `size` and `warp` are undefined if their controls weren't built, and `apply` then skips
        // them.
        read: () => ({ options: options.read(), size: size?.read(), warp: bend?.read() }),
        focus: options.focus,
      };
    },
    ...(first && {
      apply({ doc }, { options, size, warp }) {
        for (const { id } of envelopes) {
          // Passes on just the options that differ from those shown at the start. If the user only
          // moves the fidelity from 50 to 80, a second envelope with another anti-alias setting
          // keeps it.
          setEnvelopeOptions(doc, id, changedMembers(before, options));
          // A reset builds a new mesh, so it is done only for a changed size: 4 by 4 left at 4 by
          // 4 keeps the edited points, while 5 rows replace them. The comparison uses the mesh
          // from when the dialog was opened, not one changed by a preview.
          if (size && (size.rows !== mesh?.rows || size.cols !== mesh.cols))
            resetWithMesh(doc, id, size.rows, size.cols);
          if (warp) resetWithWarp(doc, id, warp);
        }
        return envelopes.map(({ id }) => id);
      },
    }),
  });
  // Without an envelope there is no `apply`, so the entered options are stored here as the
  // defaults, and only after OK.
  if (values && !first) app.prefs.set('envelopeOptions', values.options);
  return !!values;
}

/**
 * Returns the function that applies a dialog's values: to the selected envelopes or, if other objects are
 * selected, by creating a new envelope.
 */
async function targetsOf(app: App) {
  const { editor } = app;
  // A reset needs a selection of nothing but envelopes. If a path is selected along with an
  // envelope, both become contents of a new one.
  const reset = allSelectedAreEnvelopes(editor);
  const ids = reset ? selectedEnvelopes(editor).map(({ id }) => id) : distortableSelection(editor);
  if (!ids.length) {
    if (editor) app.notify('Select the objects to distort.');
    return null;
  }
  await contentsMeasurable(editor!.doc, ids);
  // Not awaited, so that the dialog opens without waiting for this message.
  void tellMissingOutlines(app, editor!.doc, ids);
  const options = newEnvelopeOptions(app.prefs);
  const apply = (
    to: Editor,
    shape: Parameters<typeof makeEnvelope>[2],
    change: (id: string) => void,
  ): readonly string[] => {
    // Either the existing envelopes are changed or one new envelope is made. If none could be
    // made, the original ids are returned, so the objects stay selected.
    if (reset) ids.forEach(change);
    const made = reset ? null : makeEnvelope(to, ids, { ...shape, options });
    return made ? [made] : ids;
  };
  return { reset, apply };
}

/** Shows a dialog with a preview. OK applies the values as one undo step named like the dialog. */
async function openEnvelopeDialog<V extends object>(
  app: App,
  { title, build, apply, remember }: EnvelopeDialog<V>,
): Promise<V | null> {
  const editor = app.editor!;
  const { doc } = editor;
  const preview = new PreviewTransaction(doc, title);
  // Called only where `apply` was checked to exist. It also selects the result, since a new
  // envelope takes the place of the selected objects.
  const carryOut = (values: V) => editor.select(apply!(editor, values));
  // Runs on opening and on each change. It reads `toggle` and `controls`, which are declared
  // below, so `build` must not call `changed` before it has returned its controls.
  const show = (): void => {
    if (apply && toggle.input.checked && !doc.readOnly) preview.show(() => carryOut(controls.read()));
    else preview.clear();
  };
  const toggle = previewToggle(app, show);
  const controls = build(show);
  let answer: V | undefined;
  try {
    answer = (await showDialog({
      title,
      className: 'fx-dialog fx-warp',
      hasPreview: true,
      body: buildElement('div.dialog-form', buildElement('div.form-rows', controls.elements)),
      buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: controls.read }],
      initialFocus: () => controls.focus() ?? null,
      fields: fieldsLike(controls.read(), { rows: [1, MOST_LINES], cols: [1, MOST_LINES] }),
      // Cancel gives no values, so nothing is remembered then.
      onClose: entered => entered && remember?.(entered as V),
      preview: toggle.el,
      onOpen: show,
    })) as V | undefined;
  } finally {
    // Ends the preview even if the dialog fails, and before the transaction below, so that the
    // values aren't applied on top of previewed changes.
    preview.dispose();
  }
  if (answer === undefined) return null;
  const values = answer;
  // Without `apply` the document stays untouched and the caller decides what to do with the
  // returned values.
  if (apply) doc.transact(title, () => carryOut(values));
  return values;
}

/**
 * Both fields accept whole numbers from 1 to `MOST_LINES`, the same range that the dialog declares
 * for its `rows` and `cols`.
 */
function meshFields(start: { rows: number; cols: number }, changed: () => void) {
  const count = (label: string, value: number) =>
    fxNumberField({ label, value, min: 1, max: MOST_LINES, integer: true, onInput: changed });
  const rows = count('Rows', start.rows);
  const cols = count('Columns', start.cols);
  return {
    el: fxGroup('Mesh', rows, cols).el,
    read: () => ({ rows: rows.get(), cols: cols.get() }),
    focus: () => rows.field,
  };
}

/**
 * Each checkbox is paired with the name of its option, so that `read` can collect them by name. A
 * further checkbox needs an entry here and a matching key in the type.
 */
function envelopeOptionControls(start: EnvelopeOptions, changed: () => void) {
  const check = (label: string, key: 'antialias' | `distort${'Appearance' | 'Gradients' | 'Patterns'}`) => ({
    key,
    control: fxCheckbox({ label, value: start[key], onChange: changed }),
  });
  const antialias = check('Anti-alias', 'antialias');
  const preserve: FxControl<EnvelopeOptions['preserve']> = fxRadioGroup({
    label: 'Keep shape with',
    value: start.preserve,
    options: [
      { value: 'clip', label: 'Clipping mask' },
      { value: 'transparency', label: 'Transparency' },
    ],
    onChange: changed,
  });
  const fidelity = fxSlider({
    label: 'Fidelity',
    value: start.fidelity,
    min: 0,
    max: 100,
    integer: true,
    ends: ['Faster', 'Smoother'],
    onInput: changed,
  });
  const distort = [
    check('Distort appearance', 'distortAppearance'),
    check('Distort linear gradients', 'distortGradients'),
    check('Distort pattern fills', 'distortPatterns'),
  ];
  return {
    elements: [
      fxGroup('Images', antialias.control, preserve).el,
      fidelity.el,
      fxGroup('Distort', fxChecks(...distort.map(({ control }) => control))).el,
    ],
    // Joins the named checkbox values with the two other controls, then normalizes them like
    // options from any other source.
    read: () =>
      normalizeEnvelopeOptions({
        fidelity: fidelity.get(),
        preserve: preserve.get(),
        ...Object.fromEntries([antialias, ...distort].map(({ key, control }) => [key, control.get()])),
      }),
    focus: () => fidelity.field,
  };
}
