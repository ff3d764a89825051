/** Whether the key moves a slider that has the focus. */
export function isSliderKey({ key }: KeyboardEvent): boolean {
  return /^(Arrow|Page|Home$|End$)/.test(key);
}
