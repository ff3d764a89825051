/*
 * Builds the context menu entries for a spelling issue at a point of the window. Mending entries
 * rewrite the document through mendWord and return the focus to the typing session; accepting
 * entries leave the text alone and change which words count as known. A locked text gets no
 * mending entries, and a repeated word gets no accepting ones.
 */
import type { Editor } from '../../../core/editor/editor';
import { pointInPolygon } from '../../../editing/gestures/marquee';
import { layoutText } from '../../../engines/type/layout/layout';
import { getSpellDictionary } from '../../../engines/type/spelling/dictionaries';
import type { App } from '../../../shell/app/app';
import type { MenuSpec } from '../../../shell/commands/menu-types';
import type { SpellingIssue } from './check-text';
import { mendWord } from './mend-words';
import { underlinedTexts } from './spelling-overlay';
import { getUserWords, ignoreAllWords, setUserWords } from './spelling-preferences';
import { mapPoints, textToScreen } from './underlines';

const MOST_SUGGESTIONS = 5;

/** What the canvas's menu offers for the underlined word at a point of the window; nothing anywhere else. */
export function spellingMenu(app: App, x: number, y: number): MenuSpec[] {
  const { editor } = app;
  const found = editor && app.prefs.get('autoSpellCheck') && underlinedAt(app, editor, x, y);
  if (!found) return [];
  const { id, issue } = found;
  const { doc } = editor;
  const mend = (label: string, text: string): MenuSpec => ({
    label,
    run: () => {
      mendWord(app, doc, id, issue, text);
      app.typeSession?.focus();
    },
  });
  const editable = !doc.isLocked(id);
  // Mending with empty text deletes the word. There is nothing to accept here, since a repeated
  // word need not be misspelled, so a locked text yields an empty menu.
  if (issue.kind === 'repeated') return editable ? [mend('Delete the repeated word', ''), '-'] : [];
  const { word, dict } = issue;
  // The assertion relies on issues being collected only where the dictionary of the range is
  // loaded.
  const suggestions = editable ? getSpellDictionary(dict)!.suggest(word, { limit: MOST_SUGGESTIONS }) : [];
  const accept = (label: string, add: () => void): MenuSpec => ({
    label,
    // Accepting a word changes no node, so the repaint has to be requested here.
    run: () => {
      add();
      editor.emit('overlay');
    },
  });
  return [
    ...suggestions.map(text => mend(text, text)),
    '-',
    accept('Ignore All', () => ignoreAllWords.add(word)),
    accept('Add to Dictionary', () => setUserWords(app.prefs, [...getUserWords(app.prefs), word])),
    '-',
  ];
}

function underlinedAt(
  app: App,
  editor: Editor,
  x: number,
  y: number,
): { id: string; issue: SpellingIssue } | null {
  const host = app.views.get(editor)?.host.getBoundingClientRect();
  if (!host) return null;
  // The list runs from bottom to top; reversed, the uppermost text is tried first.
  for (const { node, underlines } of underlinedTexts(editor).reverse()) {
    const matrix = textToScreen(editor, node);
    const hit = underlines.find(({ outline }) =>
      pointInPolygon(x - host.left, y - host.top, mapPoints(matrix, outline)),
    );
    // Issue offsets count in the source text, which can belong to another frame of the thread, so
    // its id is returned instead of the node's.
    if (hit) return { id: layoutText(node).source.id, issue: hit.issue };
  }
  return null;
}
