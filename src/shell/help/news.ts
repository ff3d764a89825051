import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import './help.css';

/** What is told, and the panels that it is about. */
const NEWS: [title: string, text: string, ...panels: string[]][] = [
  ['History panel', 'Go back to any step of the document, or forward again.', 'history'],
  ['Actions', 'Record what you do and play it back on other artwork.', 'actions'],
  ['Color Guide', 'Find colors that go with the one you have.', 'colorGuide'],
  ['Asset Export', 'Collect artwork once and export it in every size and format you need.', 'assetExport'],
  [
    'Links and Attributes',
    'See where placed images come from, and set overprint and notes on objects.',
    'links',
    'attributes',
  ],
  [
    'Document Info and Magic Wand panels',
    'Look up what a document contains, and select what looks alike.',
    'documentInfo',
    'magicWand',
  ],
  ['More commands', 'The menus offer many more ways to edit paths, type and color.'],
];

/** Tells what is new, as far as it is there. */
export function showNews(app: App): Promise<unknown> {
  const body = buildElement(
    'ul.news',
    NEWS.filter(([, , ...panels]) => panels.every(id => app.dock.panels.has(id))).map(([title, text]) =>
      buildElement('li', buildElement('strong', title), ` ${text}`),
    ),
  );
  return app.dialogs.open({
    title: "What's New in Tessary",
    body,
    buttons: [{ label: 'Close', primary: true }],
  });
}
