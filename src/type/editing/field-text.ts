import { paragraphIndexAt, paragraphRanges, replacedRange } from '../../engines/type/layout/paragraphs';
import type { TextRange } from './type-session';

/** A stretch of the edited text that gives way, and what stands there now. */
export interface FieldChange extends TextRange {
  text: string;
}

/** Units of a range that the field holds at its beginning and at its end: a whole story would take it a second. */
const SHOWN_OF_RANGE = 2000;

/**
 * What the invisible field holds of the edited text: the paragraphs that the range touches, with the same selection, so
 * that screen readers can read them and input methods know what stands around the caret. The middle of a long range is
 * left out, since whatever is typed takes the place of all of it.
 */
export class FieldText {
  private readonly input: HTMLTextAreaElement;
  private shown = '';
  /** Where the shown paragraphs begin in the text. */
  private from = 0;
  /** What is left out of them: after how many units, and how many. */
  private gap = { at: 0, length: 0 };

  constructor(input: HTMLTextAreaElement) {
    this.input = input;
  }

  /** Whatever agrees already is left alone, since writing to the field disturbs keyboards on screens. */
  show(text: string, range: TextRange, isBackward: boolean): void {
    const { input } = this;
    const { start, end } = replacedRange(text, range, '');
    const paragraphs = paragraphRanges(text);
    this.from = paragraphs[paragraphIndexAt(text, start)].start;
    const length = Math.max(0, end - start - 2 * SHOWN_OF_RANGE);
    const middle = start + (length ? SHOWN_OF_RANGE : 0);
    this.gap = { at: middle - this.from, length };
    const after = text.slice(middle + length, paragraphs[paragraphIndexAt(text, end)].end);
    this.shown = text.slice(this.from, middle) + after;
    if (input.value !== this.shown) input.value = this.shown;
    const [first, last] = [start - this.from, end - length - this.from];
    const agrees = input.selectionStart === first && input.selectionEnd === last;
    // Some browsers give the focus to a field whose selection is set.
    if (agrees || document.activeElement !== input) return;
    input.setSelectionRange(first, last, isBackward ? 'backward' : 'forward');
  }

  /** What was changed in the field since it was last shown or asked; new text ends at the field's caret. */
  takeChange(): FieldChange | null {
    const { shown, from, gap } = this;
    const { value, selectionEnd } = this.input;
    if (value === shown) return null;
    const most = Math.min(shown.length, value.length);
    let after = 0;
    while (
      after < Math.min(most, value.length - selectionEnd) &&
      shown.at(-1 - after) === value.at(-1 - after)
    )
      after++;
    let before = 0;
    while (before < most - after && shown[before] === value[before]) before++;
    this.shown = value;
    this.gap = { at: 0, length: 0 };
    const place = (at: number) => from + at + (at > gap.at ? gap.length : 0);
    return {
      start: place(before),
      end: place(shown.length - after),
      text: value.slice(before, value.length - after),
    };
  }

  /** Where the text that an input method is composing stands in the edited text, and the clause that it has in hand. */
  composed(data: string, known: number): { start: number; end: number; clause: TextRange } {
    const { from } = this;
    const { value, selectionStart, selectionEnd } = this.input;
    const isThere = value.startsWith(data, known - from);
    const start = from + Math.max(0, isThere ? known - from : value.lastIndexOf(data, selectionStart));
    const clause = { start: from + selectionStart, end: from + selectionEnd };
    return { start, end: start + data.length, clause };
  }
}
