import type { DocumentView } from '../../core/document/document-view';
import type { SymbolDefinition } from '../../core/document/symbol-records';
import { buildElement, type ElementAttributes } from '../../shell/ui/build-element';
import { symbolThumbnail } from '../symbol-thumbnails';

/** The views of the panel. `size` is the size of the thumbnails in pixels. */
export const SYMBOL_VIEWS = [
  { id: 'grid', label: 'Thumbnail View', icon: 'symbols-grid', size: 44 },
  { id: 'small', label: 'Small List View', icon: 'symbols-list-small', size: 18 },
  { id: 'large', label: 'Large List View', icon: 'symbols-list-large', size: 36 },
] as const;

export type SymbolView = (typeof SYMBOL_VIEWS)[number];

/** The state of a row, in addition to its symbol. */
export interface SymbolMarks {
  /** Whether a selected instance uses the symbol. */
  isUsed: boolean;
  isEdited: boolean;
  /** The number of instances in the drawing. */
  count: number;
}

export function symbolRow(
  doc: DocumentView,
  definition: SymbolDefinition,
  view: SymbolView,
  { isUsed, isEdited, count }: SymbolMarks,
  handlers: ElementAttributes,
): HTMLElement {
  const { id, name, symbolDef } = definition;
  const kind = symbolDef.kind === 'static' ? 'Static' : 'Dynamic';
  const facts = [kind, symbolDef.slice9 && '9-slice', `${count} instance${count === 1 ? '' : 's'}`];
  const row = buildElement(
    'div.symbol-item',
    {
      role: 'option',
      'aria-label':
        `${name}, ${kind.toLowerCase()} symbol` +
        (isEdited ? ', being edited' : '') +
        (isUsed ? ', used by the selection' : ''),
      'data-id': id,
      'data-tip': view.id === 'grid' ? name : null,
      ...handlers,
    },
    symbolThumbnail(doc, definition, view.size),
    view.id !== 'grid' && buildElement('span.symbol-name', name),
    view.id === 'large' && buildElement('span.symbol-details', facts.filter(Boolean).join(' · ')),
  );
  row.classList.toggle('used', isUsed);
  row.classList.toggle('edited', isEdited);
  return row;
}
