/** Windows up to this width use the phone layout. */
const NARROW_SCREEN_QUERY = '(max-width: 760px)';

/** Returns true if the window currently uses the phone layout. */
export function isCompactWindow(): boolean {
  return matchMedia(NARROW_SCREEN_QUERY).matches;
}
