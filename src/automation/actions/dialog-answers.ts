import { isRecord } from '../../files/format/check-values';
import type { DialogOptions, FormField, FormValues } from '../../shell/ui/dialog-types';
import { acceptsValue, recordedAnswer } from '../../shell/ui/recorded-answer';
import { type CommandStep, dialogValue, isPlainJson, type RecordedDialog } from './action-records';

/** Whether the user canceled a dialog. Plain notices don't count: their buttons have no value either. */
export function isDismissed({ buttons = [] }: DialogOptions, answer: unknown): boolean {
  return (answer == null || answer === false) && buttons.some(({ value }) => value);
}

/** Returns an answer in a form that can be played, or null if it couldn't be validated. */
export function recordAnswer(options: DialogOptions, answer: unknown): RecordedDialog | null {
  return isPlainJson(answer) && canBeGiven(options, answer) ? dialogValue(options.title ?? '', answer) : null;
}

/** Only forms define which values are valid. Other dialogs return the value of a button. */
function canBeGiven({ fields, buttons = [] }: DialogOptions, answer: unknown): boolean {
  return (!!fields && isRecord(answer)) || buttons.some(({ value }) => value != null && value === answer);
}

/** Answers the dialogs of a command that is being played. */
export class DialogAnswers {
  private readonly modal: boolean;
  private readonly entries: (RecordedDialog & { used: boolean })[];

  constructor({ dialogs, modal }: CommandStep) {
    this.modal = modal;
    this.entries = dialogs.map(dialog => ({ ...dialog, used: false }));
  }

  /** Fills in the fields of a form that is about to be shown. */
  fill(title: string, fields: FormField[]): FormField[] {
    const entry = this.entries.find(each => !each.used && each.title === title && isRecord(each.value));
    if (!entry) return fields;
    const values = entry.value as FormValues;
    return fields.map(field => {
      const value = field.key ? values[field.key] : undefined;
      return value !== undefined &&
        acceptsValue(field as FormField & { disabled: undefined; hidden: undefined }, value)
        ? { ...field, value }
        : field;
    });
  }

  /** Returns the recorded answer, or shows the dialog if there is no usable one. */
  async answer(options: DialogOptions, open: () => Promise<unknown>): Promise<unknown> {
    const entry = this.entryFor(options.title ?? '');
    if (isRecord(entry?.value)) for (const key of Object.keys(entry.value)) options.entered?.add(key);
    if (entry && !this.modal && canBeGiven(options, entry.value)) {
      entry.used = true;
      return checkedAnswer(options, entry.value);
    }
    const answer = await open();
    if (entry) entry.used = true;
    return answer;
  }

  private entryFor(title: string) {
    const [only, ...others] = this.entries;
    return (
      this.entries.find(each => !each.used && each.title === title) ??
      (only && !others.length && !only.used ? only : undefined)
    );
  }
}

/** Drops values of fields that the dialog doesn't have now. */
function checkedAnswer(options: DialogOptions, value: unknown): unknown {
  const { fields } = options;
  if (!fields || !isRecord(value)) return value;
  const asked = new Set(['__action', ...fields.map(({ key }) => key)]);
  const own = Object.entries(value).filter(([key]) => asked.has(key));
  return recordedAnswer(options, structuredClone(Object.fromEntries(own)));
}
