import type { DocumentView } from '../../../core/document/document-view';
import type { TextNode } from '../../../core/document/node';
import { selectionRects } from '../../../engines/type/layout/caret';
import { cleanText } from '../../../engines/type/layout/characters';
import type { App } from '../../../shell/app/app';
import { activeTypeSession } from '../../../type/attributes/type-targets';
import { endEditing } from '../../../type/editing/end-editing';
import type { TextRange } from '../../../type/editing/type-session';
import { wordContext } from '../spelling/word-context';
import {
  type DocumentText,
  documentTexts,
  findText,
  rewriteText,
  rewriteTexts,
} from '../texts/document-texts';
import { followRange } from '../texts/follow-range';
import { rewriteKeptWords } from '../texts/kept-words';
import { nextRange, type PlacedRange } from '../texts/next-range';
import { replaceInWords, replaceRanges, replaceWord } from '../texts/replace-ranges';
import { showInText } from '../texts/show-text';
import { expandCaretCodes, findMatches, type MatchOptions } from './find-matches';

export interface FindSettings extends MatchOptions {
  /** Both texts as typed, with codes for special characters. */
  query: string;
  replace: string;
  includeLocked: boolean;
  includeHidden: boolean;
  backwards: boolean;
}

export interface TextMatch extends PlacedRange {
  /** The text at the time of the search. Collaborators can change it. */
  node: TextNode;
}

/** The last search. Shared by all documents and kept until the page is closed. */
export const lastFind: FindSettings & { current: TextMatch | null } = {
  query: '',
  replace: '',
  matchCase: false,
  wholeWord: false,
  includeLocked: false,
  includeHidden: false,
  backwards: false,
  /** The last match shown. */
  current: null,
};

function searchableTextNodes(doc: DocumentView): DocumentText[] {
  const { includeLocked, includeHidden } = lastFind;
  return documentTexts(doc).filter(
    ({ node, isLocked, isHidden }) =>
      node.text && (includeLocked || !isLocked) && (includeHidden || !isHidden),
  );
}

const matchesIn = ({ node }: DocumentText) =>
  findMatches(node.text, expandCaretCodes(lastFind.query), lastFind);

/** Shows the next match. Returns `empty` if there is no search text or no text to search. */
export function findNext(app: App): 'found' | 'none' | 'empty' {
  const texts = app.editor && lastFind.query ? searchableTextNodes(app.editor.doc) : [];
  if (!texts.length) return 'empty';
  const found = nextRange(texts, startOfSearch(app), matchesIn, lastFind.backwards);
  lastFind.current = found && { id: found.text.id, node: found.text.node, ...found.range };
  if (!found) return 'none';
  const { text, range } = found;
  // `matchElsewhere` describes matches that can't be selected on the canvas.
  if (!text.inside && showInText(app, text.id, range)) return 'found';
  endEditing(app, { select: false });
  return 'found';
}

/** Returns the last match, or the current selection if the user has moved the caret. */
function startOfSearch(app: App): TextMatch | null {
  const session = activeTypeSession(app);
  const current = presentMatch(app);
  if (!session?.node) return current;
  const isThere = current?.id === session.id && current.start === session.range.start;
  return isThere ? current : { id: session.id, node: session.node, ...session.range };
}

/** Returns the last match at its current position in the text. */
function presentMatch({ editor }: App): TextMatch | null {
  const { current } = lastFind;
  const node = editor && current && findText(editor.doc, current.id)?.node;
  return node ? { id: current.id, node, ...followRange(current.node, node, current) } : current;
}

/**
 * Describes the location of the last match if it isn't visible on the canvas. Otherwise returns an empty
 * string.
 */
export function matchElsewhere(app: App): string {
  const { current } = lastFind;
  const text = app.editor && current ? findText(app.editor.doc, current.id) : undefined;
  if (!current || !text) return '';
  const place = text.inside ?? unseenPlace(app, text, current);
  if (!place) return '';
  const { start, end } = current;
  const { before, after } = wordContext(text.node.text, start, end);
  return `Found in ${place}: “${before}${text.node.text.slice(start, end)}${after}”`;
}

function unseenPlace(
  app: App,
  { isLocked, isHidden }: DocumentText,
  { start, end }: TextRange,
): string | null {
  if (isLocked) return 'locked text';
  if (isHidden) return 'hidden text';
  const layout = activeTypeSession(app)?.layout;
  return layout && !selectionRects(layout, start, end).length ? 'text that its frame has no room for' : null;
}

/** Replaces the last match. Returns false if it no longer exists. */
export function replaceCurrent(app: App): boolean {
  const current = presentMatch(app);
  const doc = app.editor?.doc;
  const text = doc && current ? findText(doc, current.id) : undefined;
  const stands =
    text && matchesIn(text).some(({ start, end }) => start === current?.start && end === current.end);
  if (!doc || !current || !stands) return false;
  const insert = replacement();
  doc.transact('Replace', () =>
    rewriteText(doc, current.id, node => replaceRanges(node, replaceWord(node, current, insert))),
  );
  const end = lastFind.backwards ? current.start : current.start + insert.length;
  lastFind.current = { ...current, end, node: findText(doc, current.id)?.node ?? current.node };
  const session = activeTypeSession(app);
  if (session?.id === current.id) session.setSelection(current.start, end);
  return true;
}

/** Replaces all matches in one undo step. Returns their number. */
export function replaceAll(app: App): number {
  const doc = app.editor?.doc;
  if (!doc || !lastFind.query) return 0;
  endEditing(app, { select: false });
  const insert = replacement();
  const meant = new Set(searchableTextNodes(doc).map(({ id }) => id));
  const locked = new Set(documentTexts(doc).flatMap(({ id, isLocked }) => (isLocked ? id : [])));
  let count = 0;
  doc.transact('Replace All', () => {
    rewriteTexts(doc, text => {
      const matches = meant.has(text.id) ? matchesIn(text) : [];
      count += matches.length;
      return replaceRanges(
        text.node,
        matches.flatMap(match => replaceWord(text.node, match, insert)),
      );
    });
    rewriteKeptWords(doc, (words, { texts, isShown }) => {
      if (texts.length && !lastFind.includeLocked && texts.every(id => locked.has(id))) return words;
      const matches = findMatches(words, expandCaretCodes(lastFind.query), lastFind);
      if (!isShown) count += matches.length;
      return replaceInWords(words, matches, insert);
    });
  });
  lastFind.current = null;
  return count;
}

const replacement = (): string => cleanText(expandCaretCodes(lastFind.replace));
