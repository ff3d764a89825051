import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import type { AnswerField } from '../../shell/ui/dialog-types';
import { isLike } from '../../shell/ui/recorded-answer';
import {
  listPresets,
  type PresetKindId,
  type PresetToEdit,
  presetKind,
  storePreset,
  uniquePresetName,
} from './preset-registry';

/** Asks for a name and stores a preset under it. Returns the name, or undefined if nothing was stored. */
export async function savePresetAs(
  app: App,
  kind: PresetKindId,
  values: object,
): Promise<string | undefined> {
  const { noun } = presetKind(kind);
  const names = listPresets(app, kind).map(preset => preset.name);
  const answer = await app.dialogs.form<{ name: string }>({
    title: `Save ${noun}`,
    fields: [{ key: 'name', label: 'Name', value: uniquePresetName(names, noun, true) }],
  });
  const name = answer?.name.trim();
  if (!name) return undefined;
  try {
    storePreset(app, kind, name, values);
    return name;
  } catch (error) {
    app.notify((error as Error).message, { error: true });
    return undefined;
  }
}

/** The name field in a dialog that edits a preset. */
export class PresetNameField {
  readonly input = buildElement('input', {
    type: 'text',
    'aria-label': 'Preset name',
    spellcheck: 'false',
    autocomplete: 'off',
  });
  private readonly taken: readonly string[];

  constructor({ name, names }: Pick<PresetToEdit<unknown>, 'name' | 'names'>) {
    this.input.value = name;
    this.taken = names;
  }

  get name(): string {
    return this.input.value.trim();
  }

  /** Explains why the name is invalid. Undefined for a valid name. */
  get problem(): string | undefined {
    return this.problemOf(this.name);
  }

  /** Describes the answer of a dialog with this name and the given values. */
  fields(values: object): AnswerField[] {
    const isGood = (name: unknown) => typeof name === 'string' && !this.problemOf(name.trim());
    return [
      { key: 'name', label: 'Name', value: this.name, accepts: isGood },
      { key: 'values', label: 'Settings', value: values, accepts: given => isLike(given, values) },
    ];
  }

  private problemOf(name: string): string | undefined {
    if (!name) return 'Enter a name.';
    return this.taken.includes(name) ? `A preset named "${name}" already exists.` : undefined;
  }

  /** Validates the name. Shows an error and focuses the field if it is invalid. */
  isGood(error: HTMLElement): boolean {
    const { problem } = this;
    error.textContent = problem ?? '';
    if (problem) this.input.focus();
    return !problem;
  }
}

/**
 * Opens a preset form with a name field. Returns the name and the values once the user confirms a valid name.
 */
export async function confirmPreset<V extends object>(
  app: App,
  name: PresetNameField,
  { el, error, values }: { el: HTMLElement; error: HTMLElement; values(): V },
  { title, className }: { title: string; className: string },
): Promise<{ name: string; values: V } | undefined> {
  const answer = await app.dialogs.open({
    title,
    className,
    body: el,
    initialFocus: () => name.input,
    fields: name.fields(values()),
    buttons: [
      { label: 'Cancel' },
      {
        label: 'OK',
        primary: true,
        value: () => ({ name: name.name, values: values() }),
        validate: () => name.isGood(error),
      },
    ],
  });
  return (answer ?? undefined) as { name: string; values: V } | undefined;
}
