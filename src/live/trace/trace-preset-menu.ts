/*
 * Saves, renames, deletes, exports and imports the user's own trace presets. The functions share
 * no state of their own: they read the current list with userTracePresets, build a new array and
 * write it back under the 'tracePresets' preference. Saving, renaming and importing push out other
 * presets with the same label, while renaming and deleting find their preset by id.
 */
import { freeName } from '../../core/document/definitions';
import { normalizeTraceOptions, type TraceOptions } from '../../engines/tracing/trace-options';
import { downloadBlob } from '../../files/deliver-files';
import { pickWithInput } from '../../files/pick-files';
import type { App } from '../../shell/app/app';
import { type TracePreset, userTracePresets } from './trace-presets';

const FORMAT = 'tessary-trace-presets';

/**
 * Asks for a name and saves the options as a preset. Replaces a preset with the same name. Returns the new
 * preset, or null if canceled.
 */
export async function saveTracePreset(app: App, options: TraceOptions): Promise<TracePreset | null> {
  const taken = userTracePresets(app.prefs).map(({ label }) => ({ name: label }));
  const name = await askName(app, 'Save Trace Preset', freeName('Custom 1', taken), 'Save');
  if (!name) return null;
  const preset = { id: `user-${Date.now().toString(36)}`, label: name, options: { ...options } };
  // The list is read again because the dialog was awaited in between and the presets may have
  // changed.
  const others = userTracePresets(app.prefs).filter(({ label }) => label !== name);
  app.prefs.set('tracePresets', [...others, preset]);
  return preset;
}

/**
 * Gives the preset a new label under its old id. Another preset that already has the new label is
 * dropped; the condition on the id keeps the renamed preset itself when the label is left
 * unchanged.
 */
export async function renameTracePreset(app: App, { id, label }: TracePreset): Promise<void> {
  const name = await askName(app, 'Rename Trace Preset', label);
  if (!name) return;
  const renamed = userTracePresets(app.prefs)
    .filter(preset => preset.id === id || preset.label !== name)
    .map(preset => (preset.id === id ? { ...preset, label: name } : preset));
  app.prefs.set('tracePresets', renamed);
}

export function deleteTracePreset(app: App, id: string): void {
  app.prefs.set(
    'tracePresets',
    userTracePresets(app.prefs).filter(preset => preset.id !== id),
  );
}

export async function exportTracePresets(app: App): Promise<void> {
  const content = { format: FORMAT, version: 1, presets: userTracePresets(app.prefs) };
  const file = new Blob([JSON.stringify(content, null, 2)], { type: 'application/json' });
  await downloadBlob(file, 'Trace Presets.json');
}

/** Imports presets from a file. Replaces presets with the same name. */
export async function importTracePresets(app: App): Promise<number> {
  const [file] = await pickWithInput('.json,application/json', { multiple: false });
  if (!file) return 0;
  // Text that isn't valid JSON becomes null and so ends in the same message as a file of another
  // format.
  const read = await file
    .text()
    .then(JSON.parse)
    .catch(() => null);
  if (read?.format !== FORMAT || !Array.isArray(read.presets)) {
    app.notify('This file does not contain trace presets.', { error: true });
    return 0;
  }
  // The presets of one import share this timestamp, so the index keeps their ids apart: they end
  // in -0, -1 and so on.
  const now = Date.now().toString(36);
  const added: TracePreset[] = read.presets
    .filter((preset: Partial<TracePreset> | null) => preset?.label && preset.options)
    .map(({ label, options }: TracePreset, i: number) => ({
      id: `user-${now}-${i}`,
      label: String(label),
      options: normalizeTraceOptions(options),
    }));
  const labels = new Set(added.map(({ label }) => label));
  const kept = userTracePresets(app.prefs).filter(({ label }) => !labels.has(label));
  app.prefs.set('tracePresets', [...kept, ...added]);
  app.notify(`Imported ${added.length} trace preset${added.length === 1 ? '' : 's'}.`, { polite: true });
  return added.length;
}

/**
 * Returns the trimmed name. A canceled dialog and a name of only spaces both give an empty string,
 * which the callers take as a cancel.
 */
async function askName(app: App, title: string, value: string, okLabel?: string): Promise<string> {
  const answer = await app.dialogs.form<{ name: string }>({
    title,
    okLabel,
    fields: [{ key: 'name', label: 'Name', type: 'text', value }],
  });
  return answer?.name.trim() ?? '';
}
