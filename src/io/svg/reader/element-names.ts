/** What the marks belong to by which Inkscape knows layers and their names. */
const INKSCAPE = 'http://www.inkscape.org/namespaces/inkscape';

/** Ids that programs make up, which tell people nothing. */
const GENERATED = /^([a-z]+)[-_]?\d+(?:[-_]+\d+)*_?$/i;
const KINDS = new Set([
  ...[
    'path',
    'rect',
    'circle',
    'ellipse',
    'line',
    'polyline',
    'polygon',
    'g',
    'text',
    'tspan',
    'use',
    'image',
  ],
  ...['svg', 'layer', 'group', 'shape', 'object', 'clippath', 'mask', 'a', 'flowroot', 'xmlid', 'svgid'],
]);

/** Roads and rooms are called "A1" or "G4", while programs count their elements in small letters. */
const CODE = /^[A-Z]\d+$/;

/** The name that a person has given an element; empty without one. */
export function nameOf(element: Element): string {
  const given = inkscapeAttribute(element, 'label') || element.getAttribute('data-name');
  if (given) return given;
  const { id } = element;
  if (!id || isGenerated(id) || countedKind(id) === element.localName || isCountedDefinition(element))
    return titleOf(element);
  return id.includes('_x') ? spelledOut(id) : id;
}

/** Whether an id may be taken for one that a program has made up: whoever means it as a name has to say so. */
export const looksMadeUp = (id: string): boolean => isGenerated(id) || !!countedKind(id);

function isGenerated(id: string): boolean {
  if (CODE.test(id)) return false;
  const kind = GENERATED.exec(id)?.[1].toLowerCase();
  // Areas of maps are often named by a code of digits alone.
  return kind ? KINDS.has(kind) : !/\p{L}|^\d+$/u.test(id);
}

/** Which elements an id counts, as `circle` in "Sign-circle-3": some programs tell the ids of several files apart so. */
function countedKind(id: string): string | undefined {
  return /-([a-z]+)-\d+$/i.exec(id)?.[1];
}

/** Whether an element only has an id for others to show it, as this program writes them. */
function isCountedDefinition(element: Element): boolean {
  return /^[a-z]\d+$/.test(element.id) && !!element.closest('defs');
}

/** The title that an element gives itself. */
export function titleOf(element: Element): string {
  for (let child = element.firstElementChild; child; child = child.nextElementSibling)
    if (child.localName === 'title') return child.textContent.trim();
  return '';
}

/** Ids can't hold spaces and most signs: some programs write `_x0020_` for what a person has typed. */
function spelledOut(id: string): string {
  return id.replace(/_x([0-9a-f]{4})_/gi, (_, code: string) =>
    String.fromCharCode(Number.parseInt(code, 16)),
  );
}

/** Whether an element is marked as a layer, at any depth. */
export function isLayer(element: Element): boolean {
  if (element.localName !== 'g') return false;
  return (inkscapeAttribute(element, 'groupmode') ?? element.getAttribute('data-type')) === 'layer';
}

function inkscapeAttribute(element: Element, name: string): string | null {
  return element.getAttributeNS(INKSCAPE, name) ?? element.getAttribute(`inkscape:${name}`);
}

/** Whether an element is for this program and for people of the user's language. */
export function isMeant(element: Element): boolean {
  if (element.hasAttribute('requiredExtensions')) return false;
  const wanted = element.getAttribute('systemLanguage');
  if (wanted === null) return true;
  const language = (tag: string) => tag.trim().toLowerCase().split('-')[0];
  return wanted.split(',').some(tag => language(tag) === language(navigator.language));
}
