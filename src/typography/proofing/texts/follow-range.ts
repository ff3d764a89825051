import { followCaret } from '../../../core/document/follow-caret';
import type { TextNode } from '../../../core/document/node';
import type { TextRange } from '../../../type/editing/type-session';

/**
 * Where the letters of a range stand after collaborators have written in its text. Whoever goes by it has to look whether
 * they still say the same.
 */
export function followRange(was: TextNode, is: TextNode, { start, end }: TextRange): TextRange {
  if (was === is) return { start, end };
  return {
    start: followCaret(was, is, start, 'start'),
    end: followCaret(was, is, end, end > start ? 'end' : 'start'),
  };
}
