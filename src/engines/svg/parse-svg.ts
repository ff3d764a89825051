import { UserError } from '../../base/user-error';

const XLINK = 'http://www.w3.org/1999/xlink';

/** Decodes an SVG file in the encoding that it states, which is nearly always UTF-8. */
export function decodeSvg(bytes: Uint8Array): string {
  const start = new TextDecoder('latin1').decode(bytes.subarray(0, 200));
  const named = /^<\?xml[^>]*\sencoding\s*=\s*["']([\w.:-]+)["']/i.exec(start)?.[1];
  const marked = start.startsWith('\xff\xfe') ? 'utf-16le' : start.startsWith('\xfe\xff') ? 'utf-16be' : null;
  try {
    return new TextDecoder(marked ?? named).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}

/** A small compressed file can contain millions of elements, and parsing them would block the page. */
const MOST_ELEMENTS = 1_000_000;

/** Parses SVG text. If the markup is invalid, it is parsed as HTML and `lenient` is true. */
export function parseSvgText(source: string): { svg: SVGSVGElement; lenient: boolean } {
  if (typeof DOMParser === 'undefined') throw new Error('SVG import needs a DOM parser.');
  const text = source.replace(/^\ufeff/, '');
  if (hasTooMany(text)) throw new UserError('This SVG has more than a million elements, too many to open.');
  const strict = new DOMParser().parseFromString(text, 'image/svg+xml');
  const root = strict.documentElement;
  if (root.localName === 'svg' && !strict.getElementsByTagName('parsererror').length)
    return { svg: root as unknown as SVGSVGElement, lenient: false };
  const page = new DOMParser().parseFromString(text, 'text/html');
  const svg = page.querySelector('svg');
  if (!svg) throw new UserError('This file is not a valid SVG image.');
  return { svg, lenient: true };
}

function hasTooMany(text: string): boolean {
  if (text.length < 4 * MOST_ELEMENTS) return false;
  let count = 0;
  for (let at = text.indexOf('<'); at >= 0; at = text.indexOf('<', at + 1))
    if (!'/!?'.includes(text[at + 1]) && ++count > MOST_ELEMENTS) return true;
  return false;
}

/**
 * Returns the id in a value such as `url(#id)`; null for any other value, including references to other
 * files.
 */
export function urlReference(text: string | null | undefined): string | null {
  const [, id] = /url\(\s*["']?\s*#([^"')]+?)\s*["']?\s*\)/i.exec(text ?? '') ?? [];
  return id ? percentDecoded(id) : null;
}

/** Returns the reference of an element, with or without the XLink namespace. */
export function hrefOf(element: Element): string {
  return (
    element.getAttribute('href') ??
    element.getAttributeNS(XLINK, 'href') ??
    element.getAttribute('xlink:href') ??
    ''
  );
}

/** Returns the id after the `#` of an address; empty if it has none. */
export function hrefId(href: string): string {
  const hash = href.indexOf('#');
  return hash < 0 ? '' : percentDecoded(href.slice(hash + 1));
}

/** Decodes an address; returns it as it is if it isn't a valid one. */
export function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
