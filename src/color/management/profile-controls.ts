/*
 * Supplies the parts for choosing, loading, saving and describing color profiles. Menus and
 * information rows read the profile registry at each call and keep no copy, so callers must ask
 * again after a change. Loading sends chosen files through `app.iccProfiles`, which rejects
 * unusable ones, while saving takes bytes from the registry and hands them to `deliverFiles`.
 * Results and failures of loading are reported to the user here, so callers don't need to repeat
 * them.
 */
import type { IccProfile } from '../../engines/color/icc/icc-profile';
import { readIccProfile } from '../../engines/color/icc/read-profile';
import type { ProfileKind } from '../../engines/color/profiles/known-profiles';
import {
  listProfiles,
  type ProfileEntry,
  type ProfileSource,
  profileById,
  profileBytes,
} from '../../engines/color/profiles/profile-registry';
import { deliverFiles } from '../../files/deliver-files';
import { pickWithInput } from '../../files/pick-files';
import type { App } from '../../shell/app/app';
import { buildElement, type ElementAttributes } from '../../shell/ui/build-element';
import { optionElements, type SelectOption } from '../../shell/ui/small-controls';
import { ICC_MIME } from './profile-store';

export const PROFILE_SOURCE_LABELS: Readonly<Record<ProfileSource, string>> = {
  builtin: 'Built-in',
  user: 'Yours',
  embedded: 'From a document',
};

export interface ProfileSelect {
  el: HTMLSelectElement;
  /** Updates the list of profiles and selects one. Without an id, the selection is kept. */
  refill(selected?: string): void;
}

/** Builds a profile menu. A selected profile that doesn't exist is shown as missing. */
export function profileSelect(
  kind: ProfileKind | null,
  selected: string,
  {
    outputOnly = false,
    attrs = {},
  }: {
    /**
     * Leaves out profiles that can't be converted to, such as those of scanners.
     */
    outputOnly?: boolean;
    attrs?: ElementAttributes;
  } = {},
): ProfileSelect {
  const el = buildElement('select.select', attrs);
  // The default is evaluated on each call, before the options are replaced, so `refill()` picks up
  // the current selection.
  const refill = (id = el.value): void => {
    const options: SelectOption[] = listProfiles(kind, { outputOnly }).map(entry => ({
      value: entry.id,
      label: entry.name,
      group: PROFILE_SOURCE_LABELS[entry.source],
    }));
    // A select can't hold a value that has no option; it would end up with nothing selected. The
    // extra option keeps the id, and a later refill drops it once the profile exists.
    if (!options.some(({ value }) => value === id)) options.push({ value: id, label: 'Missing profile' });
    el.replaceChildren(...optionElements(options));
    // Must follow the replacement of the options, because only an existing option can be selected.
    el.value = id;
  };
  refill(selected);
  return { el, refill };
}

/** Lets the user choose profile files and stores them. Returns the valid ones and reports the others. */
export async function loadProfileFiles(app: App): Promise<ProfileEntry[]> {
  const added: ProfileEntry[] = [];
  // Files are added one after another, each with its own `try`, so a bad file is reported by name
  // and the rest still load.
  for (const file of await pickWithInput(`.icc,.icm,${ICC_MIME}`)) {
    try {
      added.push(await app.iccProfiles!.add(file));
    } catch (error) {
      // Anything can be thrown, so the message may be absent. `||` also replaces an empty one.
      const reason = (error as Partial<Error>)?.message || 'not a usable color profile.';
      app.notify(`“${file.name}”: ${reason}`, { error: true });
    }
  }
  if (added.length) {
    const count = added.length === 1 ? `the profile “${added[0].name}”` : `${added.length} profiles`;
    app.notify(`Added ${count}.`, { polite: true });
  }
  return added;
}

/** Saves a profile as a file. Does nothing for Lab, which has no file. */
export async function saveProfileFile(app: App, id: string): Promise<void> {
  const entry = profileById(id);
  const bytes = profileBytes(id);
  if (!entry || !bytes) return;
  // Each run of characters that file systems forbid becomes one space, so `My/Screen:1` is saved
  // as `My Screen 1.icc`. A name made only of such characters ends up empty and becomes `Profile`.
  const name = entry.name.replace(/[\\/:*?"<>|]+/g, ' ').trim() || 'Profile';
  const blob = new Blob([bytes], { type: ICC_MIME });
  const message = await deliverFiles(app, [{ name: `${name}.icc`, blob }]);
  if (message) app.notify(message, { polite: true });
}

export type ProfileInfoRow = [label: string, text: string];

/** Returns information about a profile, or an empty list for an unknown id. */
export function profileInfoRows(id: string): ProfileInfoRow[] {
  const entry = profileById(id);
  if (!entry) return [];
  const rows: ProfileInfoRow[] = [
    ['Kind', entry.press ? `${entry.kind} (press model)` : entry.kind],
    ['Source', PROFILE_SOURCE_LABELS[entry.source]],
  ];
  // Generating the profile of a press model is slow and adds no information.
  if (entry.press)
    return [...rows, ['Class', 'Output'], ['Conversion', 'Press model (ink, paper and dot gain)']];
  const profile = parsedProfile(entry);
  return profile ? [...rows, ...fileRows(profile)] : rows;
}

/**
 * Prefers the parsed form that the entry already has and reads the bytes only without one. Returns
 * null if there are no bytes, and the caller then shows just the general rows.
 */
function parsedProfile(entry: ProfileEntry): IccProfile | null {
  const bytes = entry.parsed ? null : entry.bytes();
  return entry.parsed ?? (bytes && readIccProfile(bytes));
}

/**
 * Keyed by the class signature in the ICC header. A signature not listed here is shown as it is.
 */
const CLASS_LABELS: Readonly<Record<string, string>> = {
  scnr: 'Input',
  mntr: 'Display',
  prtr: 'Output',
  link: 'Device Link',
  spac: 'Color Space',
  abst: 'Abstract',
  nmcl: 'Named Color',
};

const TABLES = ['A2B0', 'A2B1', 'A2B2', 'B2A0', 'B2A1', 'B2A2'];

function fileRows({
  deviceClass,
  version,
  pcs,
  whitePoint,
  tags,
  copyright,
  size,
}: IccProfile): ProfileInfoRow[] {
  // Lists the conversion tables present, in the order of `TABLES`. A profile with none of them is
  // described as matrix and curves. The size row below is rounded but at least 1, so 300 bytes
  // show as 1 KB.
  const tables = TABLES.filter(signature => tags.has(signature)).join(', ');
  return [
    ['Class', CLASS_LABELS[deviceClass] ?? deviceClass],
    ['ICC version', version.text],
    ['Connection space', pcs.trim()],
    ['White point', whitePoint?.map(value => value.toFixed(4)).join(', ') ?? '—'],
    ['Conversion', tables ? `Lookup tables (${tables})` : 'Matrix and curves'],
    ...(copyright ? [['Copyright', copyright] satisfies ProfileInfoRow] : []),
    ['Size', `${Math.max(1, Math.round(size / 1024))} KB`],
  ];
}
