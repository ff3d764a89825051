/** Elements that can run code, load pages or change other elements. */
const ACTIVE = new Set([
  'script',
  'foreignObject',
  'handler',
  'listener',
  'set',
  'animate',
  'animateMotion',
  'animateTransform',
  'discard',
]);
const SVG = 'http://www.w3.org/2000/svg';
const LINKS = new Set(['http:', 'https:', 'mailto:']);
/** The only style rules that the SVG writer creates: they set font features. */
const FONT_RULE = /^\s*\.[\w-]+\{font-feature-settings:[^{}@\\]*\}\s*$/;
/**
 * The class names in these rules. Other classes come from imported files and could match the program's own
 * styles.
 */
const FONT_CLASS = /tq-ff\d+$/;

/**
 * Parses SVG and removes everything that could run code. Documents may come from others, and their markup
 * would run with the program's rights.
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
  // References within the page, and image data, which can't run code.
  return value.startsWith('#') || (element.localName === 'image' && protocolOf(value) !== 'javascript:');
}

/** Returns the protocol of an absolute URL, or an empty string for a relative one. */
function protocolOf(address: string): string {
  try {
    return new URL(address).protocol;
  } catch {
    return '';
  }
}
