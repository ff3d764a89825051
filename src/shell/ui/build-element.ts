type Handlers = {
  [E in keyof HTMLElementEventMap as `on${E}`]?: ((event: HTMLElementEventMap[E]) => unknown) | false | null;
};

/**
 * The attributes for `buildElement`: event handlers, properties and attributes by name. Null, undefined and
 * false are ignored.
 */
export interface ElementAttributes extends Handlers {
  dataset?: Record<string, string | number | boolean>;
  /** Names are in camel case, except those of custom properties. */
  style?: string | Record<string, string | number | null | undefined>;
  /** Replaces the class names of the selector. */
  class?: string;
  [name: string]: unknown;
}

/** Text, an element or a list of these. Null, undefined and false are ignored. */
export type ElementChild = Node | string | number | false | null | undefined | readonly ElementChild[];

type TagOf<Spec extends string> = Spec extends `${infer Head}.${string}`
  ? TagOf<Head>
  : Spec extends `${infer Head}#${string}`
    ? Head
    : Spec;
/** The element type of a selector. For example, `input.hex` gives `HTMLInputElement`. */
export type ElementOf<Spec extends string> =
  TagOf<Spec> extends keyof HTMLElementTagNameMap ? HTMLElementTagNameMap[TagOf<Spec>] : HTMLElement;

/**
 * Creates an element from a selector such as "p#note.hint" or ".toast", with attributes and children. The
 * attributes are optional: `buildElement('h1.app-title', 'Tessary')`.
 */
export function buildElement<Spec extends string>(
  spec: Spec,
  ...rest: [attributes: ElementAttributes, ...ElementChild[]] | ElementChild[]
): ElementOf<Spec> {
  const [head = '', ...classes] = spec.split('.');
  const [tag, id] = head.split('#');
  const element = document.createElement(tag || 'div');
  if (id) element.id = id;
  if (classes.length) element.className = classes.join(' ');

  const [first, ...others] = rest;
  const attributes = isAttributes(first) ? first : {};
  const entries = Object.entries(attributes).filter(([, value]) => value != null && value !== false);
  for (const [name, value] of entries) if (name !== 'value') setAttribute(element, name, value);
  appendChildren(element, (isAttributes(first) ? others : rest) as ElementChild[]);
  // Set the value last: sliders clamp it to their bounds, and select elements need their options first.
  for (const [name, value] of entries) if (name === 'value') setAttribute(element, name, value);
  return element as ElementOf<Spec>;
}

/** Appends children to an element, flattens nested lists and returns the element. */
export function appendChildren<E extends Element>(element: E, children: readonly ElementChild[]): E {
  for (const child of children) {
    if (child == null || child === false) continue;
    if (Array.isArray(child)) appendChildren(element, child);
    else element.append(child instanceof Node ? child : String(child));
  }
  return element;
}

function isAttributes(value: ElementAttributes | ElementChild): value is ElementAttributes {
  return value != null && typeof value === 'object' && !Array.isArray(value) && !(value instanceof Node);
}

const ATTRIBUTES_ONLY = new Set(['role', 'for', 'list', 'form']);

function setAttribute(element: HTMLElement, name: string, value: unknown): void {
  if (name.startsWith('on') && typeof value === 'function') {
    element.addEventListener(name.slice(2), value as EventListener);
  } else if (name === 'dataset') {
    Object.assign(element.dataset, value);
  } else if (name === 'style' && typeof value === 'object') {
    setStyle(element, value as Record<string, string | number | null | undefined>);
  } else if (name === 'class') {
    element.className = String(value);
  } else if (name.includes('-') || ATTRIBUTES_ONLY.has(name) || !(name in element)) {
    element.setAttribute(name, value === true ? '' : String(value));
  } else {
    // For boolean properties such as `spellcheck`, the attribute value "false" means false.
    const isOff = value === 'false' && typeof Reflect.get(element, name) === 'boolean';
    Reflect.set(element, name, isOff ? false : value);
  }
}

function setStyle(element: HTMLElement, style: Record<string, string | number | null | undefined>): void {
  for (const [name, value] of Object.entries(style)) {
    const text = value == null ? '' : String(value);
    if (name.startsWith('--')) element.style.setProperty(name, text);
    else Reflect.set(element.style, name, text);
  }
}
