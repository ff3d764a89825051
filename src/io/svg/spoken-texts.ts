import { escapeMarkup } from '../../base/escape-markup';
import { isRecord } from '../../base/is-record';
import type { NodePatch } from '../../core/document/node';
import type { Markup } from '../export-hooks';

/** The accessible texts of an object, as a web author wrote them into an SVG file. */
export interface SpokenTexts {
  title?: string;
  desc?: string;
  /** The `role` and `aria-*` attributes. */
  attributes?: Readonly<Record<string, string>>;
}

declare module '../../core/document/node' {
  interface NodeBase {
    /** Kept when an imported SVG file is exported again. */
    spoken?: SpokenTexts;
  }
}

const SPOKEN = /^(?:role|aria-[a-z]+)$/;

/** Attributes that refer to ids, which change on export. */
const REFERENCES =
  /^aria-(?:labelledby|describedby|details|controls|owns|flowto|activedescendant|errormessage)$/;

/** Returns an element's accessible texts and link; null if it has none. */
export function spokenIn(element: Element): Pick<NodePatch, 'spoken' | 'url'> | null {
  const names = element.getAttributeNames().filter(name => SPOKEN.test(name) && !REFERENCES.test(name));
  // Returns early, since maps have tens of thousands of plain elements.
  if (!names.length && !element.firstElementChild && element.localName !== 'a') return null;
  const children = Array.from(element.children);
  const textOf = (name: string) => children.find(({ localName }) => localName === name)?.textContent.trim();
  const [title, desc] = [textOf('title'), textOf('desc')];
  const attributes = names.map(name => [name, element.getAttribute(name)]).filter(([, value]) => value);
  const url =
    element.localName === 'a' && (element.getAttribute('href') ?? element.getAttribute('xlink:href'));
  if (!title && !desc && !attributes.length && !url) return null;
  const spoken = {
    ...(title && { title }),
    ...(desc && { desc }),
    ...(attributes.length && { attributes: Object.fromEntries(attributes) }),
  };
  return { ...(Object.keys(spoken).length && { spoken }), ...(url && { url }) };
}

/**
 * Returns the saved attributes, each with a leading space. Checks them, since documents may hold any value.
 */
export function spokenAttributes(spoken: unknown): Markup {
  const { attributes } = isRecord(spoken) ? spoken : {};
  return Object.entries(isRecord(attributes) ? attributes : {})
    .filter(([name, value]) => SPOKEN.test(name) && typeof value === 'string')
    .map(([name, value]) => ` ${name}="${escapeMarkup(value as string)}"`)
    .join('');
}

const FIRST_TAG = /<([a-z][\w:.-]*)([^>]*?)(\/?)>/i;

/** Adds the accessible texts to the first element of an object's markup. */
export function withSpokenTexts(markup: Markup, spoken: unknown, line: string): Markup {
  if (!isRecord(spoken)) return markup;
  const texts = ['title', 'desc'].flatMap(name => {
    const text = spoken[name];
    return typeof text === 'string' && text ? `<${name}>${escapeMarkup(text)}</${name}>` : [];
  });
  return markup.replace(FIRST_TAG, (_, name: string, attributes: string, slash: string) => {
    const start = `<${name}${attributes}${spokenAttributes(spoken)}`;
    if (!texts.length) return `${start}${slash}>`;
    // Inside a `text` element, some programs render a line break as a space before the first letter.
    const gap = name === 'text' ? '' : line;
    return `${start}>${texts.map(text => gap + text).join('')}${slash && `</${name}>`}`;
  });
}
