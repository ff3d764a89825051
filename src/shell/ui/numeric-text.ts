import { passUndoKeys } from './pass-undo-keys';

/**
 * The value behind a text field that shows it rounded. Text that nobody has changed still stands for the exact
 * value, so that passing through a field never changes what it shows.
 */
export interface NumericText {
  /** Puts a value into the field. */
  show(value: number): void;
  /** Follows a value that has changed elsewhere; what a person is typing over it stays. */
  follow(value: number): void;
  /** The exact value of unchanged text, else what the text says; NaN when it says nothing. */
  read(): number;
  /** Whether the text differs from what was shown last. */
  edited(): boolean;
}

export function numericText(
  input: HTMLInputElement,
  format: (value: number) => string,
  parse: (text: string) => number,
): NumericText {
  let value = Number.NaN;
  let shown = input.value;
  const edited = () => input.value !== shown;
  const show = (next: number): void => {
    value = next;
    input.value = shown = format(next);
  };
  passUndoKeys(input, () => !edited());
  return {
    show,
    follow(next) {
      const focused = document.activeElement === input;
      if (focused && edited()) {
        value = next;
        return;
      }
      const before = input.value;
      show(next);
      if (focused && input.value !== before) input.select();
    },
    read: () => (edited() ? parse(input.value) : value),
    edited,
  };
}

/** By how many steps a key changes the number in a field: the arrow keys by one, with Shift by ten, others by none. */
export function arrowSteps({ key, shiftKey }: KeyboardEvent): number {
  const direction = key === 'ArrowUp' ? 1 : key === 'ArrowDown' ? -1 : 0;
  return direction * (shiftKey ? 10 : 1);
}
