/** Windows this narrow get the layout for phones. */
const NARROW_SCREEN_QUERY = '(max-width: 760px)';

/** Whether the window has the layout for phones now. */
export function isCompactWindow(): boolean {
  return matchMedia(NARROW_SCREEN_QUERY).matches;
}
