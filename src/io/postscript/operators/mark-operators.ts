import { byteText } from '../../../engines/pdf/objects/lexer';
import { beginNotedText, endNotedText } from '../../pdf/read/noted-texts';
import { TEXT_TAG } from '../../pdf/text-marks';
import type { PostScriptInterpreter } from '../interpreter';
import { PsDict, PsMark, PsName, type PsOperators, PsString } from '../objects';

/** Marks content as PDF files do; of all that these marks can say, only what texts were is read. */
function pdfmark(ps: PostScriptInterpreter): void {
  const { os, it, gs, marks } = ps;
  const start = os.findLastIndex(object => object instanceof PsMark);
  const [tag, list] = os.slice(start + 1);
  const kind = os.at(-1);
  ps.execName('cleartomark');
  if (!(kind instanceof PsName) || ps.isSilent) return;
  if (kind.name === 'BDC' || kind.name === 'BMC') {
    const isText = tag instanceof PsName && tag.name === TEXT_TAG && list instanceof PsDict;
    const note = isText ? list.get('Note') : null;
    marks.push(note instanceof PsString ? beginNotedText(it, gs, byteText(note.data())) : null);
  } else if (kind.name === 'EMC') {
    const text = marks.pop();
    if (text) endNotedText(it, text);
  }
}

export const MARK_OPERATORS: PsOperators = { pdfmark };
