/*
 * Paints zigzag lines under the spelling issues of the texts in view. Each repaint refreshes the
 * issue cache, lays out the visible texts and requests the dictionaries they lack; a finished load
 * emits an overlay event, so that a repaint can show the new results. Collecting is separate from
 * painting because the context menu works from the same list.
 */
import { sharedBounds } from '../../../core/bounds/node-bounds';
import { rectsIntersect } from '../../../core/bounds/rects';
import type { TextNode } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import type { Point } from '../../../core/geometry/types';
import type { OverlayPainter } from '../../../core/render/canvas-hooks';
import { layoutText } from '../../../engines/type/layout/layout';
import {
  getSpellDictionary,
  loadSpellDictionary,
  type SpellKey,
} from '../../../engines/type/spelling/dictionaries';
import type { SpellingIssue } from './check-text';
import { IssueCache } from './issue-cache';
import { languageSegments } from './text-issues';
import { drawSquiggle, mapPoints, textToScreen, type Underline, underlinesOf } from './underlines';

const COLOR = '#e5242a';
/** Underlines are also drawn within this distance of the view, in screen pixels. */
const MARGIN = 20;
/**
 * Limits the underlines drawn in one repaint, counted over all texts together.
 */
const MOST_PIECES = 2000;
const RETRY_MS = 5000;

/** Underlines unknown and repeated words, except for the word being typed. */
export const autoSpellOverlay: OverlayPainter = (context, editor) => {
  if (!editor.prefs.get('autoSpellCheck')) return;
  context.beginPath();
  let pieces = 0;
  for (const { node, underlines } of underlinedTexts(editor)) {
    const matrix = textToScreen(editor, node);
    for (const { issue, edge } of underlines) {
      if (isTyped(editor, layoutText(node).source.id, issue)) continue;
      const points = mapPoints(matrix, edge);
      if (!isInSight(editor, points)) continue;
      // This leaves only the inner loop, but the count stays above the limit, so later texts add
      // nothing to the path either.
      if (++pieces > MOST_PIECES) break;
      for (let i = 1; i < points.length; i++) drawSquiggle(context, points[i - 1], points[i]);
    }
  }
  context.strokeStyle = COLOR;
  context.lineWidth = 1;
  context.lineJoin = 'round';
  context.setLineDash([]);
  context.stroke();
};

interface UnderlinedText {
  node: TextNode;
  underlines: readonly Underline[];
}

/** Returns the visible texts with their underlines, from bottom to top. */
export function underlinedTexts(editor: Editor): UnderlinedText[] {
  const { doc, view } = editor;
  const cache = IssueCache.of(editor);
  cache.refresh();
  const seen = view.visibleRect(MARGIN);
  const texts: UnderlinedText[] = [];
  for (const node of shownTexts(editor)) {
    const bounds = sharedBounds(doc, node, 'geometric');
    if (!bounds || !rectsIntersect(bounds, seen)) continue;
    const layout = layoutText(node);
    if (!layout.text) continue;
    // A null key marks a language without a dictionary, for which there is nothing to load.
    for (const { key } of languageSegments(layout.source)) if (key) requestDictionary(editor, key);
    texts.push({ node, underlines: underlinesOf(layout, cache.spellingIssuesOf(layout.source)) });
  }
  return texts;
}

function shownTexts(editor: Editor): TextNode[] {
  const { doc } = editor;
  return editor.memo('shown-texts', () =>
    doc.leaves().filter((node): node is TextNode => node.type === 'text' && !doc.isHidden(node.id)),
  );
}

/**
 * Keys that are loading or waiting after a failure, shared by all editors. Without it, each
 * repaint during a load would start another one.
 */
const requested = new Set<SpellKey>();

/**
 * Loads a dictionary and redraws the canvas. After a failure, another attempt is possible after `RETRY_MS`.
 */
function requestDictionary(editor: Editor, key: SpellKey): void {
  if (getSpellDictionary(key) || requested.has(key)) return;
  requested.add(key);
  loadSpellDictionary(key).then(
    () => {
      requested.delete(key);
      editor.emit('overlay');
    },
    () => setTimeout(() => requested.delete(key), RETRY_MS),
  );
}

function isTyped({ textEdit }: Editor, id: string, { start, end }: SpellingIssue): boolean {
  // A selection doesn't count as typing. Both ends of the word do: with "teh" at 0 to 3, the caret
  // at 3 still hides the underline, and a space typed after it moves the caret to 4 and reveals
  // it.
  if (textEdit?.id !== id || textEdit.caret !== textEdit.anchor) return false;
  return textEdit.caret >= start && textEdit.caret <= end;
}

/**
 * Rejects an underline only if all its points lie beyond the same side. In a view 800 wide, a line
 * from x = -50 to x = 900 passes both horizontal tests and is kept, although neither end is
 * visible.
 */
function isInSight({ view }: Editor, points: readonly Point[]): boolean {
  const lies = (beyond: (point: Point) => boolean) => points.every(beyond);
  return !(
    lies(({ x }) => x < -MARGIN) ||
    lies(({ x }) => x > view.width + MARGIN) ||
    lies(({ y }) => y < -MARGIN) ||
    lies(({ y }) => y > view.height + MARGIN)
  );
}
