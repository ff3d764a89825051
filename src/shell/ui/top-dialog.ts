/** Returns the topmost modal dialog, or null. Nothing outside it can be used. */
export function topDialog(): HTMLDialogElement | null {
  return [...document.querySelectorAll<HTMLDialogElement>('dialog:modal')].at(-1) ?? null;
}

/**
 * Returns the parent element for menus, popovers and notices: the topmost dialog, or the page. Outside a
 * modal dialog they couldn't be used.
 */
export function overlayHost(): HTMLElement {
  return topDialog() ?? document.body;
}
