/** Whether fingers do the pointing: targets have to be larger, and a focused text field brings up a keyboard. */
export function isTouchScreen(): boolean {
  return matchMedia('(pointer: coarse)').matches;
}
