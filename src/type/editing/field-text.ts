import { paragraphIndexAt, paragraphRanges, replacedRange } from '../../engines/type/layout/paragraphs';
import type { TextRange } from './type-session';

/** A replaced range of the edited text, and its new text. */
export interface FieldChange extends TextRange {
  text: string;
}

/**
 * Maximum characters at the start and end of a range in the field. With a whole story, the field would take a
 * second to update.
 */
const SHOWN_OF_RANGE = 2000;

/**
 * The invisible field for text input. It contains the paragraphs of the selected range with the same
 * selection, so that screen readers can read them and input methods know the context. The middle of a long
 * range is omitted, since typing replaces all of it.
 */
export class FieldText {
  private readonly input: HTMLTextAreaElement;
  private shown = '';
  /** Start of these paragraphs in the text. */
  private from = 0;
  /** The omitted part: its position in the field and its length. */
  private gap = { at: 0, length: 0 };

  constructor(input: HTMLTextAreaElement) {
    this.input = input;
  }

  /**
   * Updates the field. Skips values that haven't changed, since writing to the field disturbs on-screen
   * keyboards.
   */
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
    // In some browsers, setting the selection moves the focus to the field.
    if (agrees || document.activeElement !== input) return;
    input.setSelectionRange(first, last, isBackward ? 'backward' : 'forward');
  }

  /** Returns what has changed in the field since the last call or update. New text ends at its caret. */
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

  /** Returns the position of the composed text in the edited text, and the active clause. */
  composed(data: string, known: number): { start: number; end: number; clause: TextRange } {
    const { from } = this;
    const { value, selectionStart, selectionEnd } = this.input;
    const isThere = value.startsWith(data, known - from);
    const start = from + Math.max(0, isThere ? known - from : value.lastIndexOf(data, selectionStart));
    const clause = { start: from + selectionStart, end: from + selectionEnd };
    return { start, end: start + data.length, clause };
  }
}
