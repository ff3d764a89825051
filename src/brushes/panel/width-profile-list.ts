import type { Mixed } from '../../core/document/paint-types';
import { declarePreferences } from '../../core/document/preferences';
import {
  sameWidthProfile,
  WIDTH_PROFILE_PRESETS,
  type WidthProfile,
  type WidthProfilePreset,
} from '../../engines/brushes/width-profile';
import { MIXED } from '../../engines/paint/paint';
import type { App } from '../../shell/app/app';
import { currentWidthProfile } from '../apply-width-profile';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The user's width profiles. */
    widthProfiles: readonly WidthProfilePreset[];
  }
}
declarePreferences({ widthProfiles: [] });

/** Returns the built-in profiles, followed by the user's. */
export function allWidthProfiles({ prefs }: App): readonly (WidthProfilePreset & { saved?: boolean })[] {
  return [...WIDTH_PROFILE_PRESETS, ...prefs.get('widthProfiles').map(each => ({ ...each, saved: true }))];
}

/** Returns the id and name of a profile. Profiles that aren't in the list are "Custom". */
export function nameWidthProfile(
  app: App,
  profile: WidthProfile | Mixed | null | undefined,
): { id: string | null; name: string } {
  if (profile === MIXED) return { id: null, name: 'Mixed' };
  const known = allWidthProfiles(app).find(({ points }) => sameWidthProfile(points, profile));
  return known ?? { id: 'custom', name: 'Custom' };
}

/** Saves the width profile of the selected strokes under a name. Returns whether it was saved. */
export async function addToProfilesFlow(app: App): Promise<boolean> {
  const points = currentWidthProfile(app.editor);
  if (!points || points === MIXED) {
    app.notify('Select a path with a variable width to save its profile.');
    return false;
  }
  const value = `Width Profile ${app.prefs.reread('widthProfiles').length + 1}`;
  const answer = await app.dialogs.form<{ name: string }>({
    title: 'Add to Profiles',
    fields: [{ key: 'name', label: 'Profile Name', type: 'text', value }],
    okLabel: 'Add',
  });
  if (!answer) return false;
  const saved = { id: `user-${Date.now().toString(36)}`, name: answer.name.trim() || value, points };
  app.prefs.set('widthProfiles', [...app.prefs.reread('widthProfiles'), saved]);
  return true;
}
