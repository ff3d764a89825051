import { followCaret } from '../../../core/document/follow-caret';
import type { TextNode } from '../../../core/document/node';
import type { TextRange } from '../../../type/editing/type-session';

/**
 * Returns the new position of a range after collaborators have edited its text. The text within it can
 * differ.
 */
export function followRange(was: TextNode, is: TextNode, { start, end }: TextRange): TextRange {
  if (was === is) return { start, end };
  return {
    start: followCaret(was, is, start, 'start'),
    end: followCaret(was, is, end, end > start ? 'end' : 'start'),
  };
}
