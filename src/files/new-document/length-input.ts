import { formatLength, parseLength } from '../../core/document/units';
import { buildElement } from '../../shell/ui/build-element';
import { type NumericText, numericText } from '../../shell/ui/numeric-text';

/** A text field for a length. The text is only parsed when the value is read. */
export interface LengthInput {
  input: HTMLInputElement;
  text: NumericText;
  /** The text to validate. An unedited value has all its decimals. */
  typed(): string;
}

export function lengthInput(
  label: string,
  unitOf: () => string,
  { suffix = false, onInput }: { suffix?: boolean; onInput?(): void } = {},
): LengthInput {
  const input = textInput(label, onInput);
  const format = (points: number) => formatLength(points, unitOf(), { suffix });
  const text = numericText(input, format, typed => parseLength(typed, unitOf()));
  return {
    input,
    text,
    typed: () => (text.edited() || !input.value ? input.value : `${text.read()}pt`),
  };
}

/** Shows lengths in another unit. Invalid text stays as it is. */
export function convertLengths(lengths: readonly LengthInput[], changeUnit: () => void): void {
  const values = lengths.map(({ text }) => text.read());
  changeUnit();
  for (const [i, { text }] of lengths.entries()) if (Number.isFinite(values[i])) text.show(values[i]);
}

export function textInput(label: string, oninput?: () => void): HTMLInputElement {
  return buildElement('input', { type: 'text', 'aria-label': label, autocomplete: 'off', oninput });
}
