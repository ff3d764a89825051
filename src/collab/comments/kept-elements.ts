/**
 * Elements that live on from one drawing of a list to the next, by key. A field in which somebody writes has to stay the
 * same element: a new one would end what an input method is composing.
 */
export class KeptElements {
  private before = new Map<string, HTMLElement>();
  private now = new Map<string, HTMLElement>();

  /** What no longer is asked for between two calls of this is forgotten. */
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

/** Makes these the children of an element, around the one that holds the focus, which never leaves the page. */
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
