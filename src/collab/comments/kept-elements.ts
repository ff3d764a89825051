/**
 * Reuses elements, by key, between renders of a list. A focused field must remain the same element: replacing
 * it would abort an input method's composition.
 */
export class KeptElements {
  private before = new Map<string, HTMLElement>();
  private now = new Map<string, HTMLElement>();

  /** Starts a render. Elements that the previous render didn't request are dropped. */
  begin(): void {
    this.before = this.now;
    this.now = new Map();
  }

  get(key: string, make: () => HTMLElement): HTMLElement {
    const element = this.before.get(key) ?? make();
    this.now.set(key, element);
    return element;
  }
}

/** Replaces the children of an element without removing the focused child from the page. */
export function placeChildren(parent: HTMLElement, ...wanted: readonly (HTMLElement | false | null)[]): void {
  const children = wanted.filter(child => !!child);
  const holder = children.find(
    child => child.parentNode === parent && child.contains(document.activeElement),
  );
  if (!holder) {
    parent.replaceChildren(...children);
    return;
  }
  for (const child of [...parent.childNodes]) if (child !== holder) child.remove();
  const at = children.indexOf(holder);
  holder.before(...children.slice(0, at));
  holder.after(...children.slice(at + 1));
}
