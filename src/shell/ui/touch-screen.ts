/** Returns true on touch devices. They need larger controls, and focusing a text field opens a keyboard. */
export function isTouchScreen(): boolean {
  return matchMedia('(pointer: coarse)').matches;
}
