/*
 * Shows the brush and width profile of the selected strokes, and applies what is picked. `refresh`
 * reads the editor and updates the controls, while `choose` goes the other way and changes the
 * document. Both do nothing without an editor.
 */
import type { Brush } from '../../engines/brushes/brush';
import { MIXED } from '../../engines/paint/paint';
import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton, optionElements, propertyRow, selectField } from '../../shell/ui/small-controls';
import { applyBrush, removeBrush } from '../apply-brush';
import { setCurrentBrush } from '../brush-state';
import { currentBrushIdOf } from '../brush-targets';
import { strokeOptionsFlow } from '../dialogs/edit-brush';
import { documentBrushes } from '../document-brushes';
import { brushChoices, NO_BRUSH_LABEL } from './brush-choices';
import { widthProfilePicker } from './width-profile-picker';

/**
 * A value of its own for no brush, since the empty string stands for mixed brushes.
 */
const PLAIN = '__none';

/** Builds the controls for the brush and width profile of the selected strokes. */
export function brushStrokeSection(app: App): SectionContent {
  const choose = (id: string): void => {
    if (!app.editor) return;
    // Removing a brush leaves the current brush for new strokes as it is.
    if (id === PLAIN) {
      removeBrush(app.editor);
      return;
    }
    setCurrentBrush(app, id);
    applyBrush(app.editor, id);
  };
  const brush = selectField('Brush', [], null, choose);
  const options = iconButton('brush-stroke-options', 'Options of Selected Object', () =>
    strokeOptionsFlow(app),
  );
  const open = iconButton('brushes', 'Open Brushes Panel', () => app.openPanel('brushes'));
  const profile = widthProfilePicker(app);
  // The brushes and used id that the options were built for. Starting with null makes the first
  // refresh build them.
  let listed: readonly [readonly Brush[] | null, unknown] = [null, null];

  const refresh = (): void => {
    const { editor } = app;
    if (!editor) return;
    const brushes = documentBrushes(editor.doc);
    const used = currentBrushIdOf(editor);
    if (listed[0] !== brushes || listed[1] !== used) {
      listed = [brushes, used];
      // An id that the document doesn't have gets an option of its own, so that the field can
      // still show it.
      const isKnown = !used || used === MIXED || brushes.some(({ id }) => id === used);
      brush.el.replaceChildren(
        ...optionElements([
          { value: PLAIN, label: NO_BRUSH_LABEL },
          ...(used === MIXED ? [{ value: '', label: 'Mixed' }] : []),
          ...brushChoices(brushes),
          ...(isKnown ? [] : [{ value: used, label: 'Unknown brush' }]),
        ]),
      );
    }
    brush.set(used === MIXED ? '' : used || PLAIN);
    // Options belong to one brush, so they need a selection that uses exactly one.
    options.disabled = !used || used === MIXED;
    profile.refresh();
  };
  const el = buildElement(
    'div.brush-section',
    propertyRow('Brush', buildElement('div.profile-row', brush.el, options, open)),
    propertyRow('Profile', profile.el),
  );
  return { el, refresh };
}
