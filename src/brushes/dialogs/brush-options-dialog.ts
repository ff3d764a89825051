/*
 * Runs the dialogs for brush settings, either for a whole brush or for what a single stroke may
 * override. Both share one form and differ in the scope of the settings and in how the entered
 * fields become a result. Every edit passes the same path: the controls are read, checked for
 * valid numbers, turned into a result and shown in the preview. The same reading and check serve
 * the OK button, so what is returned is built just as what was previewed.
 */
import type { Brush, BrushArt, BrushOverrides } from '../../engines/brushes/brush';
import { BRUSH_TYPES } from '../../engines/brushes/brush-types';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import type { FormValues } from '../../shell/ui/dialog-types';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { fieldsLike } from '../../shell/ui/recorded-answer';
import { drawBrushPreview, elementTextColor } from '../panel/brush-preview';
import { formControl, isComplete } from './brush-controls';
import { brushSettings, chosenTiles, type SettingsScope, type TileChoices } from './brush-settings';
import './brush-options-dialog.css';

interface BrushDialogOptions<Result> {
  /** Defaults to the type's label followed by "Options". */
  title?: string;
  okLabel?: string;
  /** Previews the settings on the artwork, at most once per frame. Null restores the original. */
  onPreview?(settings: Result | null): void;
  /** The artwork that can be used for pattern tiles. */
  selectionArt?: BrushArt | null;
}

/**
 * Opens a dialog for all settings of a brush. Returns the changed brush with the same id, or null if the user
 * cancels.
 */
export function brushOptionsDialog(
  app: App,
  brush: Brush,
  options: BrushDialogOptions<Brush>,
): Promise<Brush | null> {
  const name = buildElement('input', { type: 'text', value: brush.name, 'aria-label': 'Name' });
  // The fields are laid over the old brush, which keeps its id and whatever the form doesn't show.
  return askForSettings(app, brush, 'brush', options, fields => ({ ...brush, ...fields }) as Brush, name);
}

/** Opens a dialog for the settings that single strokes can override. Returns null if the user cancels. */
export function strokeSettingsDialog(
  app: App,
  brush: Brush,
  options: BrushDialogOptions<BrushOverrides>,
): Promise<BrushOverrides | null> {
  // Returns the fields alone, without the brush under them, so the result holds just the
  // overrides.
  return askForSettings(app, brush, 'stroke', options, fields => fields);
}

async function askForSettings<Result extends object>(
  app: App,
  brush: Brush,
  scope: SettingsScope,
  options: BrushDialogOptions<Result>,
  resultOf: (fields: object) => Result,
  name?: HTMLInputElement,
): Promise<Result | null> {
  const { title, okLabel = 'OK', onPreview, selectionArt = null } = options;
  const settings = brushSettings(brush, scope, selectionArt);
  const preview = buildElement('canvas', { role: 'img', 'aria-label': 'Brush preview' });
  const previewBox = buildElement('div.brush-preview', preview);
  // Stays undefined without a preview callback, and then no checkbox appears.
  const onArtwork = onPreview && formControl({ label: 'Preview on artwork', type: 'checkbox', value: true });
  const error = buildElement('p.form-error', { role: 'alert' });
  const body = buildElement(
    'div.dialog-form',
    buildElement(
      'div.form-rows',
      name && buildElement('label.form-row', buildElement('span.form-label', 'Name'), name),
      previewBox,
      settings.map(([, { el }]) => el),
    ),
    error,
  );

  // Reads the controls anew on each call. A name that is blank after trimming falls back to the
  // old one.
  const answer = (): FormValues => ({
    ...(name && { name: name.value.trim() || brush.name }),
    ...Object.fromEntries(settings.map(([key, control]) => [key, control.read()])),
  });
  // The form holds choices for tiles, not artwork. They are resolved here, with the brush's
  // present tiles and the selected artwork to draw on.
  const edited = ({ tiles, ...fields }: FormValues): Result =>
    resultOf(
      tiles && brush.type === 'pattern'
        ? { ...fields, tiles: chosenTiles(tiles as TileChoices, brush.tiles, selectionArt) }
        : fields,
    );
  // Also sets or clears the error text, so it has to run on every change and not only on OK.
  const isSound = (): boolean => {
    const isEntered = Object.values(answer()).every(isComplete);
    error.textContent = isEntered ? '' : 'Enter valid numbers.';
    return isEntered;
  };
  // A frame requested just before closing may still fire. Without this flag it would put a preview
  // on the artwork after the dialog has ended.
  let closed = false;
  const update = (): void => {
    if (closed || !isSound()) return;
    const result = edited(answer());
    // Lays the result over the brush because a stroke's overrides alone don't make a complete
    // brush. The width stays between 240 and 420, and 360 stands in while the box has no width
    // yet.
    drawBrushPreview(preview, { ...brush, ...result } as Brush, {
      w: Math.min(420, Math.max(240, previewBox.clientWidth || 360)),
      h: brush.type === 'pattern' ? 96 : 72,
      color: elementTextColor(previewBox),
    });
    onPreview?.(onArtwork?.read() ? result : null);
  };
  const changed = oncePerFrame(update);
  body.addEventListener('input', changed);
  body.addEventListener('change', changed);
  // The checkbox is handed to the dialog separately and isn't part of the body, so the listeners
  // above don't hear it.
  onArtwork?.el.addEventListener('change', changed);

  // Cancel carries no value, so the answer is undefined and the function returns null. OK is held
  // back by the check while a number is invalid. Calling update on opening draws the first preview
  // before any edit.
  const chosen = (await app.dialogs.open({
    title: title ?? `${brushTypeLabel(brush)} Options`,
    fields: fieldsLike(answer()),
    className: 'brush-options',
    body,
    preview: onArtwork?.el,
    ...(onPreview && { hasPreview: true }),
    buttons: [{ label: 'Cancel' }, { label: okLabel, primary: true, value: answer, validate: isSound }],
    onOpen: update,
    onClose: () => {
      closed = true;
    },
  })) as FormValues | undefined;
  return chosen ? edited(chosen) : null;
}

/** Returns the label of a brush's type for dialog titles. */
export function brushTypeLabel({ type }: Pick<Brush, 'type'>): string {
  // Relies on every brush type having an entry in BRUSH_TYPES, so a new type needs one too.
  return BRUSH_TYPES.find(({ id }) => id === type)!.label;
}
