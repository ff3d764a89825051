import type { TextNode } from '../../core/document/node';
import type { TextRun } from '../../core/document/text-types';
import { styleCharRange } from '../../engines/type/layout/restyle-text';

/** A range [start, end) of pasted text that is superscript or subscript. */
export interface RaisedPart {
  start: number;
  end: number;
  position: 'super' | 'sub';
}

/** Maximum length of list markers, which are in the text but not in its HTML. */
const LONGEST_MARK = 12;

/**
 * Finds superscripts and subscripts of pasted text by the HTML of the same copy. Without them, 10⁶ would
 * become 106. All other formatting is ignored, since pasted text takes on the style of its new place.
 */
export function raisedParts(words: string, html: string): RaisedPart[] {
  if (!/<su[bp]\b|vertical-align:\s*su[bp]/i.test(html)) return [];
  const page = new DOMParser().parseFromString(html, 'text/html');
  for (const element of page.querySelectorAll('style, script')) element.remove();
  const texts = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT);
  const parts: RaisedPart[] = [];
  let at = 0;
  while (texts.nextNode()) {
    const { data, parentElement } = texts.currentNode as Text;
    const position = positionIn(parentElement);
    // Spaces and line ends differ between text and HTML.
    const letters = data.replace(/\s/g, '').normalize('NFC');
    let start = -1;
    for (const letter of letters) {
      const found = words.indexOf(letter, at);
      if (found < 0 || words.slice(at, found).replace(/\s/g, '').length > LONGEST_MARK) return parts;
      if (start < 0) start = found;
      at = found + letter.length;
    }
    if (position && start >= 0) parts.push({ start, end: at, position });
  }
  return parts;
}

function positionIn(element: HTMLElement | null): RaisedPart['position'] | null {
  for (let each = element; each; each = each.parentElement) {
    if (each.localName === 'sup' || each.style.verticalAlign === 'super') return 'super';
    if (each.localName === 'sub' || each.style.verticalAlign === 'sub') return 'sub';
  }
  return null;
}

/**
 * Returns the `runs` of a text with superscripts and subscripts. `from` is the position of the pasted text.
 */
export function withRaisedParts(
  text: TextNode,
  parts: readonly RaisedPart[],
  from = 0,
): TextRun[] | undefined {
  const raise = (runs: TextRun[] | undefined, { start, end, position }: RaisedPart) =>
    styleCharRange({ ...text, runs }, from + start, from + end, { position });
  return parts.reduce(raise, text.runs);
}
