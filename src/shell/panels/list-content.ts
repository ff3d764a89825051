const ATTRIBUTES = { role: 'listRole', 'aria-label': 'listLabel', 'aria-multiselectable': 'listMulti' };

/**
 * Fills a list, or shows what stands for an empty one. Without items the element isn't announced as a list, since
 * a list without items is an error to assistive technology.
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
