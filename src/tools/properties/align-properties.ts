/*
 * Lays out the buttons for aligning and distributing and the list of what to align to. Nothing is
 * moved here: a click or a choice runs a command, and `refresh` brings the buttons and the list in
 * line with the selection and with `app.alignTo`.
 */
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton, panelSection, selectField } from '../../shell/ui/small-controls';
import { ALIGN_TO, type AlignTarget } from '../commands/align-target';

const ALIGN = ['left', 'hcenter', 'right', 'top', 'vcenter', 'bottom'];
const DISTRIBUTE = ['hspace', 'vspace', 'hcenter', 'vcenter'];

/** Creates the buttons for aligning and distributing the selected objects. */
export function alignProperties(app: App): { el: HTMLElement; refresh(editor: Editor): void } {
  const button = (area: string, how: string) => {
    // 'align' and 'left' give the command 'align.left' and the icon 'align-left', so a new entry
    // in the lists above needs a command and an icon with matching names.
    const id = `${area}.${how}`;
    return iconButton(`${area}-${how}`, app.commands.label(id), () => app.commands.run(id));
  };
  const distribute = DISTRIBUTE.map(how => button('distribute', how));
  const to = selectField(
    'Align to',
    [
      { value: 'selection', label: 'Align to Selection' },
      { value: 'artboard', label: 'Align to Artboard' },
    ],
    app.alignTo,
    value => app.commands.run(ALIGN_TO[value as AlignTarget]),
  );
  return {
    el: panelSection(
      'Align',
      buildElement(
        'div.toggle-row',
        ALIGN.map(how => button('align', how)),
      ),
      buildElement('div.toggle-row', distribute, to.el),
    ),
    refresh(editor) {
      // Two objects have a single gap between them and nothing to even out, so distributing takes
      // at least three.
      const few = editor.topSelection().length < 3;
      for (const each of distribute) each.disabled = few;
      to.set(app.alignTo);
    },
  };
}
