import { isEqual } from '../../base/equal';
import type { Document } from '../../core/document/document';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { closePopover, openPopover } from '../../shell/ui/popover';
import { swatchGrid } from '../../shell/ui/swatch-grid';
import { applyStyleToSelection } from '../../tools/operations/apply-paint';
import { chosenColor } from '../model/chosen-color';
import { addColorGroup, addSwatch, paintFromSwatch, swatchesOf } from '../model/swatches';
import { rememberPatterns } from '../patterns/pattern-paint';
import { ensureSwatchPattern, type LibrarySwatch, type SwatchLibrary } from './library-swatch';
import './library-popover.css';

/** Shows a library beside an element. What is clicked goes into the document and onto the selected objects. */
export function openSwatchLibrary(app: App, { name, swatches }: SwatchLibrary, anchor: HTMLElement): void {
  rememberPatterns(swatches.flatMap(({ pattern }) => pattern ?? []));
  const choices = swatches.map(swatch => ({
    name: swatch.name,
    paint: swatch.paint,
    choose: () => takeSwatch(app, swatch),
  }));
  const takeAll = (): void => {
    if (!app.editor) return;
    takeLibrary(app.editor.doc, name, swatches);
    closePopover();
    app.notify(`Added ${name} to Swatches.`, { polite: true });
  };
  const content = buildElement(
    'div.paint-popover.swatch-library',
    buildElement('h3', name),
    swatchGrid(`${name} swatches`, choices),
    buildElement('button.btn', { type: 'button', onclick: takeAll }, 'Add All to Swatches'),
  );
  openPopover(anchor, content, { label: `${name} swatch library` });
}

/** Adds a swatch, unless the document has it, and gives its paint to the focused paint of the selection. */
function takeSwatch({ editor }: App, given: LibrarySwatch): void {
  if (!editor) return;
  const { doc, focusPaint } = editor;
  const { group: _, pattern: __, patterns: ___, assets: ____, ...swatch } = given;
  doc.transact('Add Swatch', () => {
    ensureSwatchPattern(doc, given);
    const isKnown = swatchesOf(doc).some(
      ({ name, paint }) => name === swatch.name && isEqual(paint, swatch.paint),
    );
    if (!isKnown) addSwatch(doc, { ...swatch, paint: structuredClone(swatch.paint) });
    const paint = paintFromSwatch({ id: '', name: '', paint: swatch.paint });
    if (paint?.type === 'solid') editor.lastSolid = { ...editor.lastSolid, [focusPaint]: chosenColor(paint) };
    applyStyleToSelection(editor, { [focusPaint]: paint }, 'Apply Swatch');
  });
}

/** Adds all swatches in colour groups, those without one in a group that is called after the library. */
function takeLibrary(doc: Document, name: string, swatches: readonly LibrarySwatch[]): void {
  doc.transact('Add Swatches', () => {
    const groups = new Map<string, string>();
    for (const given of swatches) {
      ensureSwatchPattern(doc, given);
      const { group: groupName = name, pattern: _, patterns: __, assets: ___, ...swatch } = given;
      const group = groups.get(groupName) ?? addColorGroup(doc, groupName);
      groups.set(groupName, group);
      addSwatch(doc, { ...swatch, paint: structuredClone(swatch.paint), group });
    }
  });
}
