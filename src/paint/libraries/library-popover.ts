import type { Document } from '../../core/document/document';
import { applySwatch } from '../../editing/operations/apply-swatch';
import { addColorGroup, addSwatch, swatchesOf } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { closePopover, openPopover } from '../../shell/ui/popover';
import { swatchGrid } from '../../shell/ui/swatch-grid';
import { rememberPatterns } from '../patterns/pattern-paint';
import { type LibrarySwatch, type SwatchLibrary, takeLibrarySwatch } from './library-swatch';
import './library-popover.css';

/**
 * Opens a library in a popover. Clicking a swatch adds it to the document and applies it to the selection.
 */
export function openSwatchLibrary(app: App, library: SwatchLibrary, anchor: HTMLElement): void {
  const { name, swatches } = library;
  rememberPatterns(swatches.flatMap(({ needs }) => needs?.patterns ?? []));
  const choices = swatches.map(swatch => ({
    name: swatch.name,
    paint: swatch.paint,
    choose: () => takeSwatch(app, swatch),
  }));
  const takeAll = (): void => {
    if (!app.editor) return;
    const count = takeLibrary(app.editor.doc, library);
    closePopover();
    app.notify(count ? `Added ${name} to Swatches.` : `The document has all of ${name} already.`, {
      polite: count > 0,
    });
  };
  const content = buildElement(
    'div.paint-popover.swatch-library',
    buildElement('h3', name),
    swatchGrid(`${name} swatches`, choices).el,
    buildElement('button.btn', { type: 'button', onclick: takeAll }, 'Add All to Swatches'),
  );
  openPopover(anchor, content, { label: `${name} swatch library` });
}

/** Adds a swatch, unless the document already has it, and applies it to the selection. */
function takeSwatch({ editor }: App, given: LibrarySwatch): void {
  if (!editor) return;
  const { doc, focusPaint } = editor;
  doc.transact('Add Swatch', () => applySwatch(editor, focusPaint, takeLibrarySwatch(doc, given)));
}

/**
 * Adds all swatches in color groups; those without a group go into one named after the library. Returns the
 * number of added swatches: global colors that the document already has are skipped.
 */
export function takeLibrary(doc: Document, { name, swatches }: Omit<SwatchLibrary, 'id'>): number {
  const known = new Set(swatchesOf(doc).map(({ id }) => id));
  const groups = new Map<string, string[]>();
  doc.transact('Add Swatches', () => {
    for (const swatch of swatches) {
      const { id, group: _, ...own } = takeLibrarySwatch(doc, swatch);
      if (known.has(id) && own.global) continue;
      const added = known.has(id) ? addSwatch(doc, own) : id;
      known.add(added);
      const { group = name } = swatch;
      groups.set(group, [...(groups.get(group) ?? []), added]);
    }
    for (const [group, swatchIds] of groups) addColorGroup(doc, group, { swatchIds });
  });
  return [...groups.values()].flat().length;
}
