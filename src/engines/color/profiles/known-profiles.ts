/** The colour spaces of profiles, as menus tell them apart; others go by their ICC signature. */
export type ProfileKind = 'RGB' | 'CMYK' | 'Gray' | 'Lab' | 'XYZ' | 'CMY' | (string & {});

/**
 * The loaded profiles by their ids, kept by the profile registry. A module of its own, so that settings can be checked
 * while the registry and the colour engine haven't been fetched.
 */
export const knownProfileKinds = new Map<string, { kind: ProfileKind; name: string }>();

/**
 * Whether an id may stand for a loaded profile of a kind. One that nobody knows yet may: the user's own profiles come
 * after the settings that name them.
 */
export function isProfileOfKind(id: unknown, kind: 'RGB' | 'CMYK'): boolean {
  if (typeof id !== 'string') return false;
  const known = knownProfileKinds.get(id);
  return known ? known.kind === kind : /^icc:[0-9a-f]+$/.test(id);
}
