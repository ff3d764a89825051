/*
 * Builds the controls that show and edit the active artboard: preset, orientation, name, position
 * and size. Edits of the rectangle go through `change`, which applies a function to the current
 * one, writes the result as a move or a resize, and then calls `refresh`. `refresh` fills all
 * controls from the document. The position fields show the chosen reference point, which is shared
 * state outside this section, and the name field remembers which artboard it belongs to.
 */
import type { Rect } from '../../core/geometry/types';
import { changeInStep } from '../../editing/operations/held-step';
import type { App } from '../../shell/app/app';
import { preferenceCheck } from '../../shell/panels/preference-check';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { type NumberField, numberField } from '../../shell/ui/number-field';
import { referencePointPicker } from '../../shell/ui/reference-point';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton, propertyRow, selectField } from '../../shell/ui/small-controls';
import { deleteActiveArtboard, renameArtboard } from './artboard-actions';
import { moveArtboardBy, updateArtboard } from './artboard-list';
import {
  artboardPresetId,
  artboardReference,
  type Orientation,
  orientationOf,
  PRESET_OPTIONS,
  rectAtReference,
  rectReferencePoint,
  resizeRectAtReference,
  withOrientation,
  withPreset,
} from './artboard-size';
import '../../tools/properties/transform-section.css';

/**
 * Returns the controls for the active artboard in the Properties panel. They are shown while the Artboard
 * tool is active.
 */
export function artboardControlsSection(app: App): SectionContent {
  const { prefs, commands } = app;
  // The editor and artboard are looked up at each call, because the controls outlive a change of
  // either. Without them, the edit is dropped.
  const change = (label: string, edit: (rect: Rect) => Rect, key: string | null = null): void => {
    const { editor } = app;
    const board = editor?.artboard();
    if (!editor || !board) return;
    const { doc } = editor;
    const { x, y, w, h } = edit(board);
    const index = editor.activeArtboard;
    // An unchanged size counts as a move, which goes by offset so that artwork can be taken along:
    // from x 100 to 130 it is 30. Any change of size sets the rectangle directly and leaves the
    // artwork alone, even if x and y change too.
    const isMoved = w === board.w && h === board.h;
    const withArtwork = prefs.get('artboardMoveArtwork');
    changeInStep(doc, label, key, () =>
      isMoved
        ? moveArtboardBy(doc, index, x - board.x, y - board.y, { withArtwork })
        : updateArtboard(doc, index, { x, y, w, h }),
    );
    // One edit can affect other controls; a new width, for example, may change the preset and the
    // orientation.
    refresh();
  };
  /** Dragging a label is one undo step. */
  const field = (
    label: string,
    name: string,
    edit: (rect: Rect, value: number) => Rect,
    min?: number,
  ): NumberField =>
    numberField({
      label,
      min,
      // Live changes of one field share a key, such as `ab-w` for W. A value that is committed
      // otherwise gets no key.
      onCommit: (value, { live }) =>
        change(name, rect => edit(rect, value), live ? `ab-${label.toLowerCase()}` : null),
    });

  const preset = selectField('Artboard preset', PRESET_OPTIONS, 'custom', id =>
    change('Artboard Preset', rect => withPreset(rect, id)),
  );
  const orientation = segmentedControl<Orientation>(
    'Orientation',
    [
      { value: 'portrait', label: 'Portrait', icon: 'rectangle-vertical' },
      { value: 'landscape', label: 'Landscape', icon: 'rectangle-horizontal' },
    ],
    null,
    wanted => change('Artboard Orientation', rect => withOrientation(rect, wanted)),
  );
  const add = iconButton('file-plus', 'New Artboard', () => app.commands.run('artboards.new'));
  const remove = iconButton(
    'trash',
    'Delete Artboard',
    () => app.editor && deleteActiveArtboard(app.editor, app),
  );

  // The id of the artboard whose name is in the field. It can differ from the active one while the
  // field has focus, so the typed name still goes to the artboard it was meant for.
  let named: string | null = null;
  const shownName = () => app.editor?.doc.artboards.find(({ id }) => id === named)?.name ?? '';
  const name: HTMLInputElement = buildElement('input', {
    type: 'text',
    'aria-label': 'Name',
    spellcheck: 'false',
    autocomplete: 'off',
    // The field has already lost focus here, so `refresh` may overwrite it. That also restores the
    // old name after an empty entry, and shows the active artboard if it has changed meanwhile.
    onblur: () => {
      if (app.editor && named) renameArtboard(app.editor, named, name.value);
      refresh();
    },
    onkeydown: event => {
      // Keeps typed keys from handlers further up, such as shortcuts.
      event.stopPropagation();
      // While an input method is composing, Enter and Escape belong to it and must not end the
      // editing.
      if (event.isComposing) return;
      // Puts the stored name back before the blur below, which then finds the name unchanged and
      // adds no undo step.
      if (event.key === 'Escape') name.value = shownName();
      if (event.key === 'Escape' || event.key === 'Enter') name.blur();
    },
  });

  // Picking a point leaves the artboard as it is. Only the X and Y that `refresh` shows become
  // those of the new point.
  const reference = referencePointPicker(artboardReference.index, index => {
    artboardReference.index = index;
    refresh();
  });
  // The typed value is the x of the reference point, while its y is kept. Width and height pass
  // through unchanged, so `change` treats this as a move.
  const x = field('X', 'Move Artboard', ({ w, h, ...rect }, value) =>
    rectAtReference(w, h, value, rectReferencePoint({ ...rect, w, h }).y),
  );
  const y = field('Y', 'Move Artboard', ({ w, h, ...rect }, value) =>
    rectAtReference(w, h, rectReferencePoint({ ...rect, w, h }).x, value),
  );
  // Keeps the other side as it is. The minimum of 1 prevents an artboard without a width or
  // height.
  const w = field('W', 'Resize Artboard', (rect, value) => resizeRectAtReference(rect, value, rect.h), 1);
  const h = field('H', 'Resize Artboard', (rect, value) => resizeRectAtReference(rect, rect.w, value), 1);
  const withArtwork = preferenceCheck(prefs, 'artboardMoveArtwork', 'Move/Copy Artwork with Artboard');
  const button = (label: string, onclick: () => unknown, kind = '') =>
    buildElement(`button.btn.small${kind}`, { type: 'button', onclick }, label);

  function refresh(): void {
    const { editor } = app;
    const board = editor?.artboard();
    if (!editor || !board) return;
    preset.set(artboardPresetId(board.w, board.h));
    orientation.set(orientationOf(board));
    remove.disabled = editor.doc.artboards.length < 2;
    // Skipped while the user is typing, or a refresh would replace the unfinished name and its
    // artboard.
    if (document.activeElement !== name) {
      named = board.id;
      name.value = board.name;
    }
    reference.set(artboardReference.index);
    for (const each of [x, y, w, h]) each.setUnit(editor.doc.root.units || 'pt');
    const at = rectReferencePoint(board);
    x.set(at.x);
    y.set(at.y);
    w.set(board.w);
    h.set(board.h);
    withArtwork.refresh();
  }

  const el = buildElement(
    'div',
    // The section lays out the rows.
    { style: { display: 'contents' } },
    propertyRow('Preset', preset.el),
    buildElement('div.toggle-row', orientation.el, add, remove),
    propertyRow('Name', name),
    buildElement(
      'div.transform-section',
      reference.el,
      buildElement(
        'div.transform-fields',
        [x, w, y, h].map(each => each.el),
      ),
    ),
    withArtwork.el,
    buildElement(
      'div.quick-actions',
      button('Rearrange All', () => commands.run('artboards.rearrange')),
      button('Artboard Options', () => commands.run('artboards.options')),
      button('Exit', () => app.setTool(app.lastSelectionTool), '.primary'),
    ),
  );
  // The controls hold only their starting values until `refresh` runs, so the caller has to run it
  // to show the artboard and again when something else changes it.
  return { el, refresh };
}
