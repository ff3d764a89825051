import { localBounds } from '../../core/bounds/node-bounds';
import type { TextNode } from '../../core/document/node';
import { clipboardStore } from '../../editing/operations/clipboard-hooks';
import { type PasteOptions, pasteClipboard } from '../../editing/operations/paste-clipboard';
import { cleanText } from '../../engines/type/layout/characters';
import type { App } from '../../shell/app/app';
import { placeableOf, placeFiles } from '../place/place-file';
import { wordsOfCells } from './cell-words';
import { raisedParts, withRaisedParts } from './raised-parts';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** Creates a text in the current type style, after loading its font. */
    newText?: (text: string) => Promise<TextNode>;
  }
}

/** The contents of the system clipboard. */
export interface SystemClipboard {
  text: string;
  html: string;
  files: File[];
}

/** Distance in points between files that are pasted together. */
const STEP = 10;

/** The rest of a longer text isn't pasted. */
const MOST_CHARACTERS = 20_000;

/**
 * Pastes SVG, files or text from elsewhere into the active document, or else an older copy of the program's
 * own objects. Returns whether there was anything to paste.
 */
export async function pasteForeign(app: App, { text, html, files }: SystemClipboard): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  // Office programs add an image of the copied text.
  const isText = !svgMarkup(text) && !!text.trim() && hasWords(html);
  if (isText) return pasteWords(app, text, { html });
  const markup = svgMarkup(text) ?? svgMarkup(html);
  await app.later?.();
  const placeable = markup ? [svgFile(markup)] : await placeableOf(files);
  // If nothing but unsupported files was copied, passes them on to show the user why they can't be placed.
  const given = placeable.length || text.trim() ? placeable : files;
  // Pasted artwork gets no name.
  const options = markup ? { name: '' } : {};
  const placed = await placeFiles(app, editor, given, editor.view.center, STEP, options);
  if (placed.length) return true;
  if (!markup && text.trim()) return pasteWords(app, text);
  // The user has canceled or seen an error, so don't paste an older copy instead.
  if (given.length) return true;
  if (clipboardStore.data) await app.commands.run('edit.paste', { isOwn: true });
  return !!clipboardStore.data;
}

/** Pastes words as point type. */
export async function pasteWords(
  app: App,
  given: string,
  { html = '', ...options }: PasteOptions & { html?: string } = {},
): Promise<boolean> {
  const words = cleanText(wordsOfCells(given, html));
  const { editor } = app;
  const text = await app.newText?.(words.slice(0, MOST_CHARACTERS));
  if (!text || !editor || app.editor !== editor) return false;
  const runs = withRaisedParts(text, raisedParts(text.text, html));
  const node = runs ? { ...text, runs } : text;
  const items = [{ root: node.id, nodes: [node] }];
  const copy = { items, bounds: localBounds(node), artboard: null, assets: {}, stamp: Date.now() };
  const center = options.center ?? editor.view.center;
  const isPasted = pasteClipboard(editor, 'center', copy, { ...options, center });
  if (isPasted && words.length > MOST_CHARACTERS)
    app.notify(`Only the first ${MOST_CHARACTERS.toLocaleString('en')} characters were pasted.`);
  return isPasted;
}

/** Returns whether HTML contains text. */
function hasWords(html: string): boolean {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const element of body.querySelectorAll('style, script, svg')) element.remove();
  return !!body.textContent?.trim();
}

/** Returns the SVG element in a text. If the text is a whole file, includes its prolog. */
function svgMarkup(text: string): string | null {
  const isFile = /^\s*<(\?xml|!DOCTYPE svg)/i.test(text) && /<svg[\s>]/i.test(text);
  const start = isFile ? 0 : text.search(/<svg[\s>]/i);
  const end = text.toLowerCase().lastIndexOf('</svg>');
  return start >= 0 && end > start ? text.slice(start, end + 6).trimStart() : null;
}

function svgFile(markup: string): File {
  return new File([markup], 'clipboard.svg', { type: 'image/svg+xml' });
}
