import type { SvgExportOptions } from './svg-export-options';

const SVG = 'http://www.w3.org/2000/svg';
const NOT_DRAWN = 'style, title, desc, metadata';
const NAMED = 'path, rect, circle, ellipse, line, polyline, polygon, text, image, use, g';

/** Attributes that can be written as CSS properties, in output order. */
const PRESENTATION = [
  'fill',
  'fill-opacity',
  'fill-rule',
  'stroke',
  'stroke-width',
  'stroke-opacity',
  'stroke-linecap',
  'stroke-linejoin',
  'stroke-miterlimit',
  'stroke-dasharray',
  'stroke-dashoffset',
  'opacity',
  'mix-blend-mode',
  'font-family',
  'font-size',
  'font-weight',
  'font-style',
  'letter-spacing',
  'text-anchor',
];

/** Properties that need a unit in CSS. */
const NEEDS_UNIT = new Set(['font-size', 'letter-spacing']);

type PostProcessOptions = Pick<SvgExportOptions, 'styling' | 'objectIds' | 'minify'> & {
  /** Added before every id and class. */
  idPrefix?: string;
};

/** Moves presentation attributes to styles or classes and changes ids, depending on the export options. */
export function postProcessSvg(text: string, options: PostProcessOptions): string {
  const { styling = 'attributes', objectIds = 'names', minify = false, idPrefix = '' } = options;
  if ((styling === 'attributes' && objectIds === 'names') || typeof DOMParser === 'undefined') return text;
  const parsed = new DOMParser().parseFromString(text, 'image/svg+xml');
  const root = parsed.documentElement;
  if (root.localName !== 'svg' || parsed.querySelector('parsererror')) return text;
  const elements = [...root.querySelectorAll('*')].filter(element => !element.closest(NOT_DRAWN));
  if (objectIds === 'minimal') dropUnusedIds(text, elements);
  else if (objectIds === 'unique') nameAll(root, elements, idPrefix);
  if (styling === 'inline') styleInline(elements);
  else if (styling === 'css') styleByClasses(root, elements, { minify, idPrefix });
  const declaration = /^<\?xml[^>]*\?>\s*/.exec(text)?.[0] ?? '';
  const end = /\s*$/.exec(text)![0];
  return declaration + new XMLSerializer().serializeToString(parsed).replace(/^<\?xml[^>]*\?>\s*/, '') + end;
}

function dropUnusedIds(text: string, elements: readonly Element[]): void {
  const used = new Set(
    Array.from(text.matchAll(/url\(#([^)]+)\)|href="#([^"]+)"/g), ([, url, href]) => url ?? href),
  );
  for (const element of elements) if (!used.has(element.id)) element.removeAttribute('id');
}

function nameAll(root: Element, elements: readonly Element[], prefix: string): void {
  const taken = new Set(Array.from(root.querySelectorAll('[id]'), ({ id }) => id));
  let count = 0;
  for (const element of elements) {
    if (element.id || !element.matches(NAMED) || element.closest('defs')) continue;
    let id: string;
    do id = `${prefix}${element.localName}-${++count}`;
    while (taken.has(id));
    element.id = id;
  }
}

function styleInline(elements: readonly Element[]): void {
  for (const element of elements) {
    const style = takeStyle(element);
    if (style) element.setAttribute('style', style);
  }
}

/** Replaces the styles of elements by classes, which equal elements share. */
function styleByClasses(
  root: Element,
  elements: readonly Element[],
  { minify, idPrefix = '' }: PostProcessOptions,
): void {
  const names = new Map<string, string>();
  for (const element of elements) {
    const style = takeStyle(element);
    if (!style) continue;
    const name = names.get(style) ?? `${idPrefix}st${names.size}`;
    names.set(style, name);
    element.setAttribute('class', [element.getAttribute('class'), name].filter(Boolean).join(' '));
  }
  if (!names.size) return;
  const [before, after] = minify ? ['', ''] : ['\n    ', '\n  '];
  const sheet = root.ownerDocument.createElementNS(SVG, 'style');
  const rules = Array.from(names, ([style, name]) => `${before}.${name}{${style}}`);
  sheet.textContent = rules.join('') + after;
  let defs = [...root.children].find(({ localName }) => localName === 'defs');
  if (!defs) {
    defs = root.ownerDocument.createElementNS(SVG, 'defs');
    root.prepend(minify ? '' : '\n  ', defs);
  }
  defs.prepend(sheet);
}

/** Removes the presentation attributes of an element and returns them as CSS declarations. */
function takeStyle(element: Element): string {
  const declarations = PRESENTATION.flatMap(name => {
    const value = element.getAttribute(name);
    if (value === null) return [];
    element.removeAttribute(name);
    return `${name}:${value}${NEEDS_UNIT.has(name) && /^-?[\d.]+$/.test(value) ? 'px' : ''}`;
  });
  const own = (element.getAttribute('style') ?? '').split(';').map(part => part.trim());
  element.removeAttribute('style');
  return [...declarations, ...own.filter(Boolean)].join(';');
}
