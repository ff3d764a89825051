/** Windows this narrow get the layout for phones. */
const NARROW_SCREEN_QUERY = '(max-width: 760px)';

/** Held upright, a tablet has no room for panels beside the drawing; nor has a phone. */
const UPRIGHT_TABLET_QUERY = '(pointer: coarse) and (orientation: portrait) and (max-width: 1100px)';

/** Whether the window has the layout for phones now. */
export function isCompactWindow(): boolean {
  return matchMedia(NARROW_SCREEN_QUERY).matches;
}

/** Whether panels stay closed until somebody asks for them. */
export function hidesPanels(): boolean {
  return isCompactWindow() || matchMedia(UPRIGHT_TABLET_QUERY).matches;
}
