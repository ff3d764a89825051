import { buildElement, type ElementChild } from './build-element';
import './fact-sheet.css';

/** A section of a report, with labeled values or a list of texts. */
export interface FactSection {
  title: string;
  rows?: readonly (readonly [label: string, value: ElementChild])[];
  items?: readonly string[];
}

/** Creates a scrollable report whose text can be copied. */
export function factSheet(label: string, sections: readonly FactSection[]): HTMLElement {
  return buildElement(
    'div.fact-sheet',
    { tabindex: '0', role: 'region', 'aria-label': label },
    sections.map(({ title, rows, items }) => [
      buildElement('h3', title),
      rows &&
        buildElement(
          'dl',
          rows.map(([name, value]) => [buildElement('dt', name), buildElement('dd', value)]),
        ),
      items &&
        (items.length
          ? buildElement(
              'ul',
              items.map(item => buildElement('li', item)),
            )
          : buildElement('p', 'None')),
    ]),
  );
}
