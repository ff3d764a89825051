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
    /** The width profiles that the user has saved. */
    widthProfiles: readonly WidthProfilePreset[];
  }
}
declarePreferences({ widthProfiles: [] });

/** The built-in profiles, followed by those that the user has saved. */
export function allWidthProfiles({ prefs }: App): readonly (WidthProfilePreset & { saved?: boolean })[] {
  return [...WIDTH_PROFILE_PRESETS, ...prefs.get('widthProfiles').map(each => ({ ...each, saved: true }))];
}

/** What a profile is called, and by which id it stands in the list; one that isn't there is a custom one. */
export function nameWidthProfile(
  app: App,
  profile: WidthProfile | Mixed | null | undefined,
): { id: string | null; name: string } {
  if (profile === MIXED) return { id: null, name: 'Mixed' };
  const known = allWidthProfiles(app).find(({ points }) => sameWidthProfile(points, profile));
  return known ?? { id: 'custom', name: 'Custom' };
}

/** Asks under which name to keep the profile of the selected strokes. Answers whether it was saved. */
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
