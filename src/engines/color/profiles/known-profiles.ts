/** The color space of a profile as shown in menus. Others are named by their ICC signature. */
export type ProfileKind = 'RGB' | 'CMYK' | 'Gray' | 'Lab' | 'XYZ' | 'CMY' | (string & {});

/**
 * The kinds and names of loaded profiles by id, updated by the profile registry. In a separate module, so
 * that settings can be validated before the registry is loaded.
 */
export const knownProfileKinds = new Map<string, { kind: ProfileKind; name: string }>();

/**
 * Whether an id can refer to a loaded profile of a kind. Unknown ids are accepted, since the user's profiles
 * are loaded after the settings.
 */
export function isProfileOfKind(id: unknown, kind: 'RGB' | 'CMYK'): boolean {
  if (typeof id !== 'string') return false;
  const known = knownProfileKinds.get(id);
  return known ? known.kind === kind : /^icc:[0-9a-f]+$/.test(id);
}
