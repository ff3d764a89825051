/** What can run code, load pages or change other elements. */
const ACTIVE = new Set([
  ...['script', 'foreignObject', 'handler', 'listener'],
  ...['set', 'animate', 'animateMotion', 'animateTransform', 'discard'],
]);
const SVG = 'http://www.w3.org/2000/svg';
const LINKS = new Set(['http:', 'https:', 'mailto:']);
/** The only rules that the writer makes: they choose features of fonts. */
const FONT_RULE = /^\s*\.[\w-]+\{font-feature-settings:[^{}@\\]*\}\s*$/;
/** The classes that these are for. Others are for the pages that a drawing comes from, and have other looks on this one. */
const FONT_CLASS = /tq-ff\d+$/;

/**
 * Parses SVG into an element that may become part of this page: a document can come from anybody, and whatever it
 * brings would run with the rights of the program.
 */
export function parseSafely(svg: string): SVGSVGElement {
  const parsed = new DOMParser().parseFromString(svg, 'image/svg+xml');
  const root = parsed.documentElement;
  if (root.localName !== 'svg' || parsed.querySelector('parsererror'))
    throw new Error('The artwork could not be prepared for printing.');
  for (const element of [root, ...root.querySelectorAll('*')]) {
    const isRule = element.localName !== 'style' || FONT_RULE.test(element.textContent ?? '');
    if (element.namespaceURI !== SVG || ACTIVE.has(element.localName) || !isRule) element.remove();
    else {
      for (const attribute of [...element.attributes])
        if (!isSafe(element, attribute)) element.removeAttributeNode(attribute);
      element.classList.remove(...[...element.classList].filter(name => !FONT_CLASS.test(name)));
    }
  }
  return document.importNode(root as unknown as SVGSVGElement, true);
}

function isSafe(element: Element, { localName, value }: Attr): boolean {
  if (/^on/i.test(localName)) return false;
  if (localName !== 'href') return true;
  if (element.localName === 'a') return LINKS.has(protocolOf(value));
  // An address within the page, or the data of a picture, which runs nothing.
  return value.startsWith('#') || (element.localName === 'image' && protocolOf(value) !== 'javascript:');
}

/** Addresses that lead on from this page have none. */
function protocolOf(address: string): string {
  try {
    return new URL(address).protocol;
  } catch {
    return '';
  }
}
