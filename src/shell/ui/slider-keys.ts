/** Returns true if the key moves a focused slider. */
export function isSliderKey({ key }: KeyboardEvent): boolean {
  return /^(Arrow|Page|Home$|End$)/.test(key);
}
