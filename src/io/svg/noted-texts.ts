import { escapeMarkup } from '../../base/escape-markup';
import type { Node, TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { applyMatrix, matrixScaleFactor, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { Markup } from '../export-hooks';
import { noteText, textNote, textOfNote } from '../text-notes';
import { type OutputTextRun, outputTextRuns } from '../text-runs';

/** What tells the importer which text the letters of an element were. */
export function textNoteAttribute(node: TextNode): Markup {
  const note = textNote(node);
  return note ? ` data-text="${escapeMarkup(noteText(note))}"` : '';
}

/** The text that a note tells of, or null where its letters have changed since: then they count. */
export function notedText(note: unknown, letters: readonly Node[], transform: Matrix): TextNode | null {
  const text = textOfNote(note, transform);
  if (!text) return null;
  const { runs, bars, tabBars } = outputTextRuns(text, { byWord: true, byColumn: true });
  const texts = letters.filter(node => node.type === 'text');
  const isWhole = plain(texts.map(each => each.text)) === plain(runs.map(run => run.text));
  if (!isWhole || letters.length - texts.length > bars.length + tabBars.length) return null;
  return texts.every(letter => runs.some(run => isWrittenAs(letter, run, transform))) ? text : null;
}

function isWrittenAs(
  letter: TextNode,
  { text, style, size, m, shift }: OutputTextRun,
  place: Matrix,
): boolean {
  if (letter.text[0] !== text[0] || letter.char.fontFamily !== style.fontFamily) return false;
  const [from, to] = [letter.transform, multiplyMatrix(place, m)];
  const [here, there] = [applyMatrix(from, letter.x, letter.y), applyMatrix(to, 0, 0)];
  const [given, wanted] = [letter.char.fontSize * matrixScaleFactor(from), size * matrixScaleFactor(to)];
  return (
    Math.abs(given - wanted) < 0.02 * wanted &&
    Math.hypot(here.x - there.x, here.y - there.y) < 0.05 * wanted + Math.abs(shift) &&
    isAlike(letter.fill, style.fill) &&
    isAlike(letter.stroke, style.stroke)
  );
}

function isAlike(a: Paint | null | undefined, b: Paint | null | undefined): boolean {
  if (a?.type !== 'solid' || b?.type !== 'solid') return a?.type === b?.type;
  return a.color.toLowerCase() === b.color.toLowerCase();
}

/** The letters, whatever order they are written in. */
const plain = (texts: readonly string[]) => [...texts.join('').replace(/\s/g, '')].sort().join('');
