/*
 * Shows the styles of a library as a grid of preview buttons in a popover. Previews are drawn from
 * a separate document that holds the library's definitions, while a click changes the editor's
 * document. One click takes over a single style, and the button below the grid takes over the
 * whole library without applying anything.
 */
import { takeOver } from '../../core/document/definitions';
import { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { closePopover, openPopover } from '../../shell/ui/popover';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import { applyGraphicStyle } from './apply-graphic-style';
import { takeOverStyles } from './edit-graphic-styles';
import type { GraphicStyle } from './graphic-styles';
import type { GraphicStyleLibrary } from './style-library-menu';
import { graphicStylePreview } from './style-preview';

const COLUMNS = 5;
/**
 * Up and down move by a whole row: from index 7, ArrowDown aims at 12. COLUMNS has to agree with
 * the number of buttons shown per row.
 */
const STEPS = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -COLUMNS, ArrowDown: COLUMNS };

/**
 * Shows a library in a popover. A click adds a style to the document and applies it to the selected objects.
 */
export function openStyleLibrary(
  app: App,
  editor: Editor,
  { name, styles, needs }: GraphicStyleLibrary,
  anchor: HTMLElement,
): void {
  const use = (wanted: GraphicStyle): void => {
    // While the active tool uses graphic styles itself, a click adds the style and picks it, but
    // leaves the selected objects as they are.
    const isApplied = !app.tool?.usesGraphicStyle;
    // Adding and applying share one transaction, named after what happens.
    const style = editor.doc.transact(isApplied ? 'Apply Graphic Style' : 'Add Graphic Styles', () => {
      // Applying and picking use the returned style and its id instead of those of the library.
      const [own] = takeOverStyles(editor, [wanted], needs);
      if (isApplied) applyGraphicStyle(editor, own.style, own.id);
      return own;
    });
    editor.pickedGraphicStyles = new Set([style.id]);
    app.dock.update();
  };
  // Previews use a separate document, since patterns and swatches can have the same names as others in the
  // current one.
  const shelf = Document.create();
  // Has to happen before the previews below are drawn, as they look up patterns and swatches in
  // the shelf.
  if (needs) shelf.transact('', () => takeOver(shelf, needs, styles));
  const items = styles.map(style =>
    buildElement(
      'button.style-item',
      {
        type: 'button',
        role: 'option',
        'aria-label': style.name,
        'data-tip': style.name,
        onclick: () => use(style),
      },
      graphicStylePreview(shelf, style.style),
    ),
  );
  // Makes the first button the tab stop of the grid. The arrow keys reach the others.
  setTabStop(items, items[0]);
  const takeAll = (): void => {
    takeOverStyles(editor, styles, needs);
    closePopover();
    app.notify(`Added ${name} to Graphic Styles.`, { polite: true });
  };
  const content = buildElement(
    'div.style-library',
    buildElement('h3', name),
    buildElement(
      'div.style-library-items',
      { role: 'listbox', 'aria-label': name, onkeydown: event => stepFocus(event, items, STEPS) },
      items,
    ),
    buildElement('button.btn', { type: 'button', onclick: takeAll }, 'Add All to Graphic Styles'),
  );
  openPopover(anchor, content, { label: name });
}
