import { type Needs, needsOf, takeOver } from '../../core/document/definitions';
import type { TextNode } from '../../core/document/node';
import {
  CLIPBOARD_MARKER,
  clipboardStore,
  isNewestCopy,
  plainLines,
} from '../../editing/operations/clipboard-hooks';
import { cleanText } from '../../engines/type/layout/characters';
import {
  paraAttrsAt,
  paragraphIndexAt,
  paragraphRanges,
  replacedRange,
  styleParaRange,
} from '../../engines/type/layout/paragraphs';
import { replaceText, styleCharRange, type TextPatch } from '../../engines/type/layout/restyle-text';
import { sizesFor } from '../../engines/type/layout/seen-sizes';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import { wordsOfCells } from '../../io/clipboard/cell-words';
import { tellHiddenClipboard } from '../../io/clipboard/hidden-clipboard';
import { raisedParts } from '../../io/clipboard/raised-parts';
import { copyText } from '../../shell/ui/copy-text';
import { sliceStory, storyFields } from '../stories/story-fields';
import type { TypeSession } from './type-session';

/** Text copied while editing, with its formatting. The system's clipboard only has plain text. */
interface RichClip {
  /** The source text node, reduced to the copied part. */
  node: TextNode;
  /** The swatches and styles that it uses. */
  needs: Needs;
}

let lastRichClip: RichClip | null = null;

/** Stores the formatting of the selected text for pasting. */
export function rememberRichClip(session: TypeSession): void {
  const clip = richClipOf(session);
  if (clip) remember(clip);
}

function remember(clip: RichClip): void {
  lastRichClip = clip;
  clipboardStore.words = plainLines(clip.node.text);
  clipboardStore.isAhead = false;
}

function richClipOf({ doc, node, range, selectedText }: TypeSession): RichClip | null {
  if (!node || !selectedText) return null;
  const copied = { ...node, ...sliceStory(node, range.start, range.end) };
  return { node: copied, needs: needsOf(doc, storyFields(copied)) };
}

/** Returns the formatting for text from the clipboard, if the program copied it last. */
function richClipFor(text: string): RichClip | null {
  return text &&
    lastRichClip &&
    plainLines(lastRichClip.node.text) === plainLines(text.replace(/\r\n?/g, '\n'))
    ? lastRichClip
    : null;
}

/**
 * Pastes at the selected range. Text copied in the program keeps its formatting. Other text gets that of its
 * surroundings, except for superscript and subscript in its HTML.
 */
export function pasteText(session: TypeSession, text: string, { plain = false, html = '' } = {}): void {
  const { node } = session;
  const clip = plain ? null : richClipFor(text);
  if (!clip || !node) {
    session.insert(text, 'paste', plain ? [] : raisedParts(cleanText(text), html));
    return;
  }
  const range = replacedRange(node.text, session.range, text);
  const paste = () => {
    const { doc, id } = session;
    doc.update(id, richPastePatch(node, range.start, range.end, takeOver(doc, clip.needs, clip.node)));
  };
  if (!session.change('Paste', paste)) return;
  session.endBurst();
  session.collapseTo(range.start + clip.node.text.length);
  session.sync();
}

function richPastePatch(node: TextNode, start: number, end: number, copied: TextNode): TextPatch {
  const { text } = copied;
  const looks = styledRanges(copied).map(look => ({ ...look, style: sizesFor(node, copied, look.style) }));
  const paras = paragraphRanges(text).map((_, k) => sizesFor(node, copied, paraAttrsAt(copied, k)));
  let pasted = { ...node, ...replaceText(node, start, end, text, looks.at(-1)!.style) } as TextNode;
  for (const look of looks)
    pasted = { ...pasted, runs: styleCharRange(pasted, start + look.start, start + look.end, look.style) };
  // Only whole paragraphs keep their attributes. Partial ones get those of the surrounding text.
  const at0 = paragraphIndexAt(pasted.text, start);
  const { [at0]: first, [at0 + paras.length - 1]: last } = paragraphRanges(pasted.text);
  const endsThere = last.end === start + text.length;
  for (const [k, attrs] of paras.entries()) {
    const begins = k > 0 || first.start === start;
    const ends = k < paras.length - 1 || (endsThere && !text.endsWith('\n'));
    if (begins && ends) pasted = { ...pasted, ...styleParaRange(pasted, at0 + k, at0 + k, attrs) };
  }
  const { runs, para, char, fill, stroke, strokeWidth } = pasted;
  return { text: pasted.text, runs, paras: pasted.paras, para, char, fill, stroke, strokeWidth };
}

/**
 * Copies the range to the system's clipboard. With `cut`, deletes it once that has succeeded, if the text is
 * still the same.
 */
export async function copyRange(session: TypeSession, cut: boolean): Promise<void> {
  const { range } = session;
  const clip = richClipOf(session);
  if (!clip) return;
  try {
    await copyText(plainLines(clip.node.text));
  } catch {
    session.app.notify('The browser blocked clipboard access.', { error: true });
    return;
  }
  remember(clip);
  const stands = session.node?.text.slice(range.start, range.end) === clip.node.text;
  if (cut && stands && !session.ended) session.deleteRange(range.start, range.end);
}

export async function pasteFromSystem(session: TypeSession, options?: { plain?: boolean }): Promise<void> {
  let words: string;
  try {
    words = await clipboardWords();
    if (!words) tellWordless(session);
  } catch {
    words = clipboardStore.words || copiedObjectWords();
    const message = 'The browser blocked clipboard access. Use the keyboard shortcut to paste.';
    if (words) tellHiddenClipboard(session.app, true);
    else session.app.notify(message, { error: true });
  }
  const html = words && !options?.plain ? await clipboardHtml() : '';
  if (words && !session.ended) pasteText(session, words, { ...options, html });
}

/** Explains why nothing was pasted, and how to paste images and drawings. */
export function tellWordless({ app }: TypeSession): void {
  app.notify('The clipboard holds no words. To paste a picture or drawing, press Escape first.');
}

/** Returns the HTML on the clipboard, if reading it needs no further permission. */
async function clipboardHtml(): Promise<string> {
  try {
    const { state } = await navigator.permissions.query({ name: 'clipboard-read' as PermissionName });
    const items = state === 'granted' ? await navigator.clipboard.read() : [];
    const item = items.find(({ types }) => types.includes('text/html'));
    return item ? await (await item.getType('text/html')).text() : '';
  } catch {
    return '';
  }
}

/**
 * Returns the last copied text. While a copy is still being written to the system's clipboard, that has old
 * content.
 */
export async function clipboardWords(): Promise<string> {
  const text = clipboardStore.isAhead ? '' : await navigator.clipboard.readText();
  return textClipboardText(text, /["\n]/.test(text) ? await clipboardHtml() : '');
}

/**
 * Converts the system's clipboard to text. For copied objects, this is the content of their texts, one per
 * line.
 */
export function textClipboardText(text: string, html = ''): string {
  if (isNewestCopy(text)) return copiedObjectWords();
  if (!text.includes(CLIPBOARD_MARKER)) return wordsOfCells(text, html);
  const markup = /<svg[\s>].*/is.exec(text)?.[0] ?? '';
  const parsed = new DOMParser().parseFromString(markup, 'image/svg+xml');
  if (parsed.querySelector('parsererror')) return '';
  return joinLines(Array.from(parsed.querySelectorAll('text'), element => element.textContent ?? ''));
}

function copiedObjectWords(): string {
  const nodes = clipboardStore.data?.items.flatMap(item => item.nodes) ?? [];
  return joinLines(nodes.map(node => (node.type === 'text' ? node.text : '')));
}

const joinLines = (texts: string[]) => texts.filter(Boolean).join('\n');
