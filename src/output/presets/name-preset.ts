import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import {
  listPresets,
  type PresetKindId,
  type PresetToEdit,
  presetKind,
  storePreset,
  uniquePresetName,
} from './preset-registry';

/** Asks for a name and stores values under it; answers the name, or nothing when nothing was stored. */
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

/** The name of a preset, in a dialog that edits its values, too. */
export class PresetNameField {
  readonly input = buildElement('input', {
    ...{ type: 'text', 'aria-label': 'Preset name', spellcheck: 'false', autocomplete: 'off' },
  });
  private readonly taken: readonly string[];

  constructor({ name, names }: Pick<PresetToEdit<unknown>, 'name' | 'names'>) {
    this.input.value = name;
    this.taken = names;
  }

  get name(): string {
    return this.input.value.trim();
  }

  /** Why the preset can't have this name; nothing when it can. */
  get problem(): string | undefined {
    const { name } = this;
    if (!name) return 'Enter a name.';
    return this.taken.includes(name) ? `A preset named "${name}" already exists.` : undefined;
  }

  /** Says what is wrong, and takes the focus, unless the name is good. */
  isGood(error: HTMLElement): boolean {
    const { problem } = this;
    error.textContent = problem ?? '';
    if (problem) this.input.focus();
    return !problem;
  }
}

/** Shows the form of a preset, with its name in it; answers whether the user confirmed it under a good name. */
export async function confirmPreset(
  app: App,
  name: PresetNameField,
  { el, error }: { el: HTMLElement; error: HTMLElement },
  { title, className }: { title: string; className: string },
): Promise<boolean> {
  const isConfirmed = await app.dialogs.open({
    title,
    className,
    body: el,
    initialFocus: () => name.input,
    buttons: [
      { label: 'Cancel' },
      { label: 'OK', primary: true, value: true, validate: () => name.isGood(error) },
    ],
  });
  return isConfirmed === true;
}
