/*
 * Shows a dialog with a fixed list of news: each pair of title and text in the table becomes one
 * list item, in table order, and the caller gets what opening the dialog returns.
 */
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import './help.css';

const NEWS: readonly (readonly [title: string, text: string])[] = [
  ['History panel', 'Go back to any step of the document, or forward again.'],
  ['Actions', 'Record what you do and play it back on other artwork.'],
  ['Color Guide', 'Find colors that go with the one you have.'],
  ['Asset Export', 'Collect artwork once and export it in every size and format you need.'],
  ['Links and Attributes', 'See where placed images come from, and set overprint and notes on objects.'],
  ['Document Info and Magic Wand panels', 'Look up what a document contains, and select what looks alike.'],
  ['More commands', 'The menus offer many more ways to edit paths, type and color.'],
];

export function showNews(app: App): Promise<unknown> {
  // The text starts with a space because it directly follows the bold title in the same item.
  const body = buildElement(
    'ul.news',
    NEWS.map(([title, text]) => buildElement('li', buildElement('strong', title), ` ${text}`)),
  );
  return app.dialogs.open({
    title: "What's New in Tessary",
    body,
    buttons: [{ label: 'Close', primary: true }],
  });
}
