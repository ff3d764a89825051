/** The modal dialog that has the page to itself, or null. Everything outside it is out of reach. */
export function topDialog(): HTMLDialogElement | null {
  return [...document.querySelectorAll<HTMLDialogElement>('dialog:modal')].at(-1) ?? null;
}

/** Where menus, popovers and notices belong, so that they can be reached: in the topmost dialog, if there is one. */
export function overlayHost(): HTMLElement {
  return topDialog() ?? document.body;
}
