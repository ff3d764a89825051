import { localBounds } from '../../core/bounds/node-bounds';
import type { Artboard, TextNode } from '../../core/document/node';
import { clipboardStore, isNewestCopy } from '../../editing/operations/clipboard-hooks';
import { type PasteOptions, pasteClipboard } from '../../editing/operations/paste-clipboard';
import { cleanText } from '../../engines/type/layout/characters';
import { layoutText } from '../../engines/type/layout/layout';
import type { App } from '../../shell/app/app';
import { placeableOf, placeFiles } from '../place/place-file';
import { wordsOfCells } from './cell-words';
import { raisedParts, withRaisedParts } from './raised-parts';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** A text of its own that looks as new type does, with its font there to be measured. */
    newText?: (text: string) => Promise<TextNode>;
  }
}

/** What the system's clipboard holds. */
export interface SystemClipboard {
  text: string;
  html: string;
  files: File[];
}

/** How far files that were copied together lie apart, in points. */
const STEP = 10;

/** More words than that belong into a frame, not on the canvas. */
const MOST_CHARACTERS = 20_000;

/**
 * Puts what was copied last into the active document: the program's own objects, or SVG, files or words from elsewhere.
 * Answers whether there was anything.
 */
export async function pasteNewest(app: App, copied: SystemClipboard): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { html, files } = copied;
  // Some systems add the name of a copied file as a text.
  const text = files.some(({ name }) => name === copied.text.trim()) ? '' : copied.text;
  if (isNewestCopy(text) || isNewestCopy(html)) return pasteOwn(app);
  // Office programs add a picture of the words that they copy.
  const isText = !svgMarkup(text) && !!text.trim() && hasWords(html);
  if (isText) return pasteWords(app, text, { html });
  const markup = svgMarkup(text) ?? svgMarkup(html);
  await app.later?.();
  const placeable = markup ? [svgFile(markup)] : await placeableOf(files);
  // Where nothing else was copied, people hear why a file can't be placed.
  const given = placeable.length || text.trim() ? placeable : files;
  // Nobody has named what was only copied.
  const options = markup ? { name: '' } : {};
  const placed = await placeFiles(app, editor, given, editor.view.center, STEP, options);
  if (placed.length) return true;
  if (!markup && text.trim()) return pasteWords(app, text);
  // Whoever has cancelled, or was told what is wrong with a file, doesn't expect older objects in its place.
  if (given.length) return true;
  return clipboardStore.data ? pasteOwn(app) : false;
}

async function pasteOwn(app: App): Promise<boolean> {
  await app.commands.run('edit.paste', { isOwn: true });
  return true;
}

/** Makes a text of words, and a frame around them where they are many. */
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
  const node = withinArtboard(runs ? { ...text, runs } : text, editor.artboard());
  const items = [{ root: node.id, nodes: [node] }];
  const copy = { items, bounds: localBounds(node), artboard: null, assets: {}, stamp: Date.now() };
  const center = options.center ?? editor.view.center;
  const isPasted = pasteClipboard(editor, 'center', copy, { ...options, center });
  if (isPasted && words.length > MOST_CHARACTERS)
    app.notify(`Only the first ${MOST_CHARACTERS.toLocaleString('en')} characters were pasted.`);
  if (isPasted && layoutText(node).overflow)
    app.notify('The end of the text has no room in its frame. Enlarge the frame to see the rest.');
  return isPasted;
}

/** The share of an artboard's width and height that pasted words may take. */
const MOST_OF_PAGE = 0.8;

/** So many lines are shown on the smallest artboard, too: words for an icon aren't hidden. */
const LEAST_LINES = 3;

/** The text, in a frame if it is larger than most of the artboard; what has no room in there is overset. */
function withinArtboard(text: TextNode, artboard: Artboard | null): TextNode {
  if (!artboard) return text;
  const frame: TextNode = { ...text, kind: 'area', width: artboard.w * MOST_OF_PAGE, height: 1e6 };
  const bottoms = layoutText(frame).lines.map(line => Math.ceil(line.y + line.desc - frame.y));
  if (!bottoms.length) return text;
  const height = Math.max(artboard.h * MOST_OF_PAGE, LEAST_LINES * bottoms[0]);
  const { w, h } = localBounds(text);
  if (w <= frame.width && h <= height) return text;
  return { ...frame, height: Math.min(height, bottoms.at(-1)!) };
}

/** Whether HTML says anything beside its pictures. */
function hasWords(html: string): boolean {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const element of body.querySelectorAll('style, script, svg')) element.remove();
  return !!body.textContent?.trim();
}

/** The SVG element in a text, whatever stands around it; what a whole file says before it belongs to it. */
function svgMarkup(text: string): string | null {
  const isFile = /^\s*<(\?xml|!DOCTYPE svg)/i.test(text) && /<svg[\s>]/i.test(text);
  const start = isFile ? 0 : text.search(/<svg[\s>]/i);
  const end = text.toLowerCase().lastIndexOf('</svg>');
  return start >= 0 && end > start ? text.slice(start, end + 6).trimStart() : null;
}

function svgFile(markup: string): File {
  return new File([markup], 'clipboard.svg', { type: 'image/svg+xml' });
}
