/**
 * The value behind a text field that shows it rounded. Text that nobody has changed still stands for the exact
 * value, so that passing through a field never changes what it shows.
 */
export interface NumericText {
  /** Puts a value into the field. */
  show(value: number): void;
  /** Keeps a value without touching the text, while a person is typing over it. */
  keep(value: number): void;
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
  return {
    show(next) {
      value = next;
      input.value = shown = format(next);
    },
    keep(next) {
      value = next;
    },
    read: () => (input.value === shown ? value : parse(input.value)),
    edited: () => input.value !== shown,
  };
}
