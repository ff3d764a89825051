const ATTRIBUTES = { role: 'listRole', 'aria-label': 'listLabel', 'aria-multiselectable': 'listMulti' };

/**
 * Sets the items of a list, or its placeholder. An empty list loses its list role, because assistive
 * technology treats lists without items as an error.
 */
export function setListContent(
  list: HTMLElement,
  items: readonly HTMLElement[],
  ...emptyState: HTMLElement[]
): void {
  for (const [attribute, saved] of Object.entries(ATTRIBUTES)) {
    const value = (list.dataset[saved] ??= list.getAttribute(attribute) ?? '');
    if (items.length && value) list.setAttribute(attribute, value);
    else list.removeAttribute(attribute);
  }
  list.replaceChildren(...(items.length ? items : emptyState));
}
