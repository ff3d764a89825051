import { type Needs, needsOf, takeOver } from '../../core/document/definitions';
import type { TextNode } from '../../core/document/node';
import type { ParaAttrs, ResolvedStyle } from '../../core/document/text-types';
import {
  CLIPBOARD_MARKER,
  clipboardStore,
  isNewestCopy,
  plainLines,
} from '../../tools/operations/clipboard-hooks';
import {
  paraAttrsAt,
  paragraphIndexAt,
  paragraphRanges,
  replacedRange,
  styleParaRange,
} from '../engine/paragraphs';
import { replaceText, styleCharRange, type TextPatch } from '../engine/restyle-text';
import { styledRanges } from '../engine/styled-ranges';
import type { TypeSession } from './type-session';

/** Text copied while editing, with its look: the system's clipboard holds only the characters. */
interface RichClip {
  text: string;
  segs: { len: number; style: ResolvedStyle }[];
  /** One for each paragraph of which something was copied. */
  paras: ParaAttrs[];
  /** The inks and styles that all of these name. */
  needs: Needs;
}

let lastRichClip: RichClip | null = null;

/** Keeps how the selected text looks, for when it is pasted. */
export function rememberRichClip(session: TypeSession): void {
  lastRichClip = richClipOf(session) ?? lastRichClip;
  clipboardStore.isAhead = false;
}

function richClipOf({ doc, node, range, selectedText }: TypeSession): RichClip | null {
  if (!node || !selectedText) return null;
  const segs = styledRanges(node).flatMap(({ start, end, style }) => {
    const len = Math.min(end, range.end) - Math.max(start, range.start);
    return len > 0 ? [{ len, style }] : [];
  });
  const first = paragraphIndexAt(node.text, range.start);
  const paras = paragraphRanges(selectedText).map((_, k) => paraAttrsAt(node, first + k));
  return { text: selectedText, segs, paras, needs: needsOf(doc, { segs, paras }) };
}

/** The look of a text from the clipboard, if it is what the program copied last. */
function richClipFor(text: string): RichClip | null {
  return text && lastRichClip && plainLines(lastRichClip.text) === plainLines(text.replace(/\r\n?/g, '\n'))
    ? lastRichClip
    : null;
}

/** Pastes at the range: text copied in the program keeps its look, other text takes that of the place. */
export function pasteText(session: TypeSession, text: string, { plain = false } = {}): void {
  const { node } = session;
  const clip = plain ? null : richClipFor(text);
  if (!clip || !node) {
    session.insert(text, 'paste');
    return;
  }
  const range = replacedRange(node.text, session.range, text);
  const paste = () => {
    const { doc, id } = session;
    doc.update(id, richPastePatch(node, range.start, range.end, takeOver(doc, clip.needs, clip)));
  };
  if (!session.change('Paste', paste)) return;
  session.endBurst();
  session.collapseTo(range.start + clip.text.length);
  session.sync();
}

function richPastePatch(
  node: TextNode,
  start: number,
  end: number,
  { text, segs, paras }: RichClip,
): TextPatch {
  let pasted = { ...node, ...replaceText(node, start, end, text, segs[0].style) } as TextNode;
  let at = start;
  for (const { len, style } of segs) {
    pasted = { ...pasted, runs: styleCharRange(pasted, at, at + len, style) };
    at += len;
  }
  // Whole paragraphs stay what they were; one that begins or goes on with other text is that text's.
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

/** Copies the range to the system's clipboard, and once that has worked cuts it, if the same text still stands there. */
export async function copyRange(session: TypeSession, cut: boolean): Promise<void> {
  const { range } = session;
  const clip = richClipOf(session);
  if (!clip) return;
  try {
    await navigator.clipboard.writeText(plainLines(clip.text));
  } catch {
    session.app.notify('The browser blocked clipboard access.', { error: true });
    return;
  }
  lastRichClip = clip;
  clipboardStore.isAhead = false;
  const stands = session.node?.text.slice(range.start, range.end) === clip.text;
  if (cut && stands && !session.ended) session.deleteRange(range.start, range.end);
}

export async function pasteFromSystem(session: TypeSession, options?: { plain?: boolean }): Promise<void> {
  let text: string;
  try {
    text = await navigator.clipboard.readText();
  } catch {
    const message = 'The browser blocked clipboard access. Use the keyboard shortcut to paste.';
    session.app.notify(message, { error: true });
    return;
  }
  const words = textClipboardText(text);
  if (words && !session.ended) pasteText(session, words, options);
}

/** What of the system's clipboard can go into a text: copied objects leave the words of their texts, one a line. */
export function textClipboardText(text: string): string {
  if (isNewestCopy(text)) {
    const nodes = clipboardStore.data!.items.flatMap(item => item.nodes);
    return joinLines(nodes.map(node => (node.type === 'text' ? node.text : '')));
  }
  if (!text.includes(CLIPBOARD_MARKER)) return text;
  const markup = /<svg[\s>].*/is.exec(text)?.[0] ?? '';
  const parsed = new DOMParser().parseFromString(markup, 'image/svg+xml');
  if (parsed.querySelector('parsererror')) return '';
  return joinLines(Array.from(parsed.querySelectorAll('text'), element => element.textContent ?? ''));
}

const joinLines = (texts: string[]) => texts.filter(Boolean).join('\n');
