import type { TextRange } from '../../../type/editing/type-session';
import type { DocumentText } from './document-texts';

/** A range in one of the document's texts. */
export interface PlacedRange extends TextRange {
  id: string;
}

/**
 * Returns the next range after `from` and its text. Searches all texts once and continues at the other end of
 * the document.
 */
export function nextRange(
  texts: readonly DocumentText[],
  from: PlacedRange | null,
  rangesIn: (text: DocumentText) => readonly TextRange[],
  backwards = false,
): { text: DocumentText; range: TextRange } | null {
  const ordered = backwards ? texts.toReversed() : texts;
  const place = ordered.findIndex(({ id }) => id === from?.id);
  const isAhead = ({ start, end }: TextRange): boolean =>
    !from || place < 0 || (backwards ? end <= from.start : start >= from.end);
  const first = Math.max(0, place);
  // The first text comes again at the end, for the ranges on the other side of `from`.
  const visits = [...ordered.slice(first), ...ordered.slice(0, first + 1)];
  for (const [visit, text] of visits.entries()) {
    const ranges = rangesIn(text).filter(range => visit > 0 || isAhead(range));
    const range = backwards ? ranges.at(-1) : ranges[0];
    if (range) return { text, range };
  }
  return null;
}
