import type { Attributes, FilterPrimitive, ParsedSvgFilter } from './svg-filter';

const SVG = 'http://www.w3.org/2000/svg';

/** The supported filter primitives. */
const STEPS = new Set([
  'feBlend',
  'feColorMatrix',
  'feComponentTransfer',
  'feComposite',
  'feConvolveMatrix',
  'feDiffuseLighting',
  'feDisplacementMap',
  'feDropShadow',
  'feFlood',
  'feGaussianBlur',
  'feImage',
  'feMerge',
  'feMorphology',
  'feOffset',
  'feSpecularLighting',
  'feTile',
  'feTurbulence',
]);
const MOST_KEPT = 200;

/** Cached filters by markup. Null for text that isn't a filter. */
const known = new Map<string, ParsedSvgFilter | null>();

/** A filter from a file or a library. */
export interface SvgFilterEntry {
  id: string;
  name: string;
  markup: string;
}

/** Parses a `filter` element, or the first one in an SVG document. Returns null if there is none. */
export function parseSvgFilter(markup: string): ParsedSvgFilter | null {
  let filter = known.get(markup);
  if (filter === undefined) {
    const element = filterElements(markup)[0];
    filter = element ? readFilter(element) : null;
    if (known.size > MOST_KEPT) known.clear();
    known.set(markup, filter);
  }
  return filter;
}

/** Returns all filters of an SVG file that have at least one supported step. */
export function extractSvgFilters(text: string): SvgFilterEntry[] {
  const entries: SvgFilterEntry[] = [];
  for (const element of filterElements(text)) {
    if (!readFilter(element).steps.length) continue;
    const id = element.getAttribute('id') || `filter${entries.length + 1}`;
    entries.push({ id, name: nameOfFilter(element) || id, markup: markupOf(element) });
  }
  return entries;
}

/** Returns the name of a filter, or an empty string. */
export function nameOfFilter(element: Element): string {
  const label = [...element.attributes].find(({ localName, prefix }) => prefix && localName === 'label');
  const title = [...element.getElementsByTagNameNS('*', 'title')][0]?.textContent;
  return (label?.value || title || '').trim();
}

/** Serializes an element so that it can be parsed on its own. */
export function markupOf(element: Element): string {
  const text = new XMLSerializer().serializeToString(element);
  return text.includes('xmlns=') ? text : text.replace(/^<[\w:.-]+/, `$& xmlns="${SVG}"`);
}

export function readFilter(element: Element): ParsedSvgFilter {
  const steps = [...element.children].filter(({ localName }) => STEPS.has(localName));
  return { attrs: attributesOf(element), steps: steps.map(readStep) };
}

function filterElements(text: string): Element[] {
  if (typeof DOMParser === 'undefined') return [];
  const isDrawing = /<(?:[\w.-]+:)?svg[\s>]/.test(text);
  const whole = isDrawing
    ? text
    : `<svg xmlns="${SVG}" xmlns:xlink="http://www.w3.org/1999/xlink">${text}</svg>`;
  const page = new DOMParser().parseFromString(whole, 'image/svg+xml');
  if (page.getElementsByTagName('parsererror').length) return [];
  return [...page.getElementsByTagNameNS('*', 'filter')];
}

function readStep(element: Element): FilterPrimitive {
  const children = Array.from(element.children, child => ({
    type: child.localName,
    attrs: attributesOf(child),
  }));
  return { type: element.localName, attrs: attributesOf(element), children };
}

function attributesOf(element: Element): Attributes {
  const attrs: Record<string, string> = Object.create(null);
  // Ignores attributes of other programs, which can have the same names, and declarations such as `xmlns:x`.
  for (const { localName, prefix, value } of element.attributes)
    if (!prefix || prefix === 'xlink') attrs[localName] = value;
  for (const declaration of (attrs.style ?? '').split(';')) {
    const colon = declaration.indexOf(':');
    if (colon > 0) attrs[declaration.slice(0, colon).trim()] = declaration.slice(colon + 1).trim();
  }
  delete attrs.style;
  return { ...attrs };
}
