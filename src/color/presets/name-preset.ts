import type { App } from '../../shell/app/app';
import { listPresets, type PresetKindId, presetKind, storePreset, uniquePresetName } from './preset-registry';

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

/** Why a preset can't have this name among others; nothing for a name that it can have. */
export function presetNameProblem(name: string, taken: readonly string[]): string | undefined {
  if (!name) return 'Enter a name.';
  return taken.includes(name) ? `A preset named "${name}" already exists.` : undefined;
}
