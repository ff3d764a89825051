import { escapeMarkup } from '../../base/escape-markup';
import { isRecord } from '../../base/is-record';
import type { NodePatch } from '../../core/document/node';
import type { Markup } from '../export-hooks';

/** What a web page says of an object to people who don't see it, as whoever built the page has written it into an SVG file. */
export interface SpokenTexts {
  title?: string;
  desc?: string;
  /** The role of the object, and what ARIA says of it. */
  attributes?: Readonly<Record<string, string>>;
}

declare module '../../core/document/node' {
  interface NodeBase {
    /** Kept from one SVG file to the next. */
    spoken?: SpokenTexts;
  }
}

const SPOKEN = /^(?:role|aria-[a-z]+)$/;

/** Ids, which are others in the next file. */
const REFERENCES =
  /^aria-(?:labelledby|describedby|details|controls|owns|flowto|activedescendant|errormessage)$/;

/** What an element says of itself, and where a click on it leads; null for most. */
export function spokenIn(element: Element): Pick<NodePatch, 'spoken' | 'url'> | null {
  const names = element.getAttributeNames().filter(name => SPOKEN.test(name) && !REFERENCES.test(name));
  // Maps have tens of thousands of elements that say nothing.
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

/** The attributes that say it again, each after a space. Documents may hold anything here. */
export function spokenAttributes(spoken: unknown): Markup {
  const { attributes } = isRecord(spoken) ? spoken : {};
  return Object.entries(isRecord(attributes) ? attributes : {})
    .filter(([name, value]) => SPOKEN.test(name) && typeof value === 'string')
    .map(([name, value]) => ` ${name}="${escapeMarkup(value as string)}"`)
    .join('');
}

const FIRST_TAG = /<([a-z][\w:.-]*)([^>]*?)(\/?)>/i;

/** The markup of an object in whose first element all this stands again. */
export function withSpokenTexts(markup: Markup, spoken: unknown, line: string): Markup {
  if (!isRecord(spoken)) return markup;
  const texts = ['title', 'desc'].flatMap(name => {
    const text = spoken[name];
    return typeof text === 'string' && text ? `<${name}>${escapeMarkup(text)}</${name}>` : [];
  });
  return markup.replace(FIRST_TAG, (_, name: string, attributes: string, slash: string) => {
    const start = `<${name}${attributes}${spokenAttributes(spoken)}`;
    if (!texts.length) return `${start}${slash}>`;
    // Within a text, some programs draw the line breaks of the markup as a space in front of its first letter.
    const gap = name === 'text' ? '' : line;
    return `${start}>${texts.map(text => gap + text).join('')}${slash && `</${name}>`}`;
  });
}
