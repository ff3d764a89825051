import { byteText } from '../../../engines/pdf/objects/lexer';
import { beginNotedText, endNotedText } from '../../pdf/read/noted-texts';
import { REPEAT_TAG, TEXT_TAG } from '../../pdf/text-marks';
import type { PostScriptInterpreter } from '../interpreter';
import { PsDict, PsMark, PsName, type PsOperators, PsString } from '../objects';

/**
 * Marks content like in PDF files. Only two kinds of marks matter: notes about texts, and copies from
 * neighboring tiles, which aren't drawn.
 */
function pdfmark(ps: PostScriptInterpreter): void {
  const { os, it, gs, marks } = ps;
  const start = os.findLastIndex(object => object instanceof PsMark);
  const [tag, list] = os.slice(start + 1);
  const kind = os.at(-1);
  ps.execName('cleartomark');
  if (!(kind instanceof PsName)) return;
  // Count marks even if nothing is drawn, so that each end finds its own start.
  if (kind.name === 'EMC') {
    const mark = marks.pop();
    if (mark === REPEAT_TAG) ps.measuring--;
    else if (mark) endNotedText(it, mark);
  }
  if (kind.name !== 'BDC' && kind.name !== 'BMC') return;
  if (tag instanceof PsName && tag.name === REPEAT_TAG) {
    marks.push(REPEAT_TAG);
    ps.measuring++;
    return;
  }
  const isText = tag instanceof PsName && tag.name === TEXT_TAG && list instanceof PsDict && !ps.isSilent;
  const note = isText ? list.get('Note') : null;
  marks.push(note instanceof PsString ? beginNotedText(it, gs, byteText(note.data())) : null);
}

export const MARK_OPERATORS: PsOperators = { pdfmark };
