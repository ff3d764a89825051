import { passUndoKeys } from './pass-undo-keys';

/**
 * Stores the exact value of a text field that displays it rounded. Unchanged text stands for the exact value,
 * so focusing and leaving a field never changes it. Some fields also have values of type `Other`.
 */
export interface NumericText<Other = never> {
  show(value: number | Other): void;
  /** Displays a value that has changed elsewhere, unless the user is editing the text. */
  follow(value: number | Other): void;
  /**
   * Returns the exact value if the text is unchanged, otherwise the parsed text. Returns NaN if it isn't a
   * number.
   */
  read(): number | Other;
  edited(): boolean;
}

export function numericText<Other = never>(
  input: HTMLInputElement,
  format: (value: number | NoInfer<Other>) => string,
  parse: (text: string) => number | NoInfer<Other>,
): NumericText<Other> {
  let value: number | Other = Number.NaN;
  let shown = input.value;
  const edited = () => input.value !== shown;
  const show = (next: number | Other): void => {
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

/**
 * Returns the number of steps for a key: ±1 for the up and down arrow keys, ±10 with Shift, 0 for all others.
 */
export function arrowSteps({ key, shiftKey }: KeyboardEvent): number {
  const direction = key === 'ArrowUp' ? 1 : key === 'ArrowDown' ? -1 : 0;
  return direction * (shiftKey ? 10 : 1);
}
