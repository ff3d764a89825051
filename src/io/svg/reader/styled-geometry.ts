import { type Declarations, parseDeclarations } from '../../../engines/svg/style-sheets';
import { styleWhereDefined } from './defined-style';
import { plainValue } from './style-variables';
import type { SvgSource } from './svg-source';

const BOX = ['x', 'y', 'width', 'height'];
/** Geometry properties that CSS may set instead of attributes, by element. */
const GEOMETRY: Readonly<Record<string, readonly string[]>> = {
  rect: [...BOX, 'rx', 'ry'],
  image: BOX,
  use: BOX,
  svg: BOX,
  circle: ['cx', 'cy', 'r'],
  ellipse: ['cx', 'cy', 'rx', 'ry'],
  path: ['d'],
};
const NAMES = new Set(Object.values(GEOMETRY).flat());
const STATED = new RegExp(`(?:^|[;/\\s])(?:${[...NAMES].join('|')})\\s*:`, 'i');

const LENGTH = /^(?:[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?(?:px|pt|pc|in|mm|cm|q|r?em|ex|ch|%)?|auto)$/i;
const ON_PAPER = /\d(?:px|pt|pc|in|mm|cm|q)?$/i;
const PATH = /^path\(\s*(?:(?:nonzero|evenodd)\s*,\s*)?(["'])([^"']*)\1\s*\)$/i;

/**
 * Copies geometry from CSS to attributes, which is where the importer reads it. Doesn't change the size of
 * the outermost `svg`, since pages show a drawing at many sizes.
 */
export function readStyledGeometry(source: SvgSource): void {
  const { svg, rules } = source;
  const isInSheets = rules.some(({ decls }) => [...decls.keys()].some(name => NAMES.has(name)));
  for (const element of [svg, ...svg.querySelectorAll(isInSheets ? '*' : '[style]')]) {
    const names = GEOMETRY[element.localName];
    const written = element.getAttribute('style') ?? '';
    if (!names || !(isInSheets || STATED.test(written))) continue;
    const blocks = [...source.rulesOf(element).map(({ decls }) => decls), parseDeclarations(written)];
    for (const name of names) {
      const value = statedValue(source, element, strongest(blocks, name));
      if (value === null || (element === svg && (svg.hasAttribute(name) || !ON_PAPER.test(value)))) continue;
      element.setAttribute(name, value);
    }
  }
}

/** Returns the winning value of a property. Later blocks override earlier ones, except for `!important`. */
function strongest(blocks: readonly Declarations[], name: string): string | undefined {
  const stated = blocks.flatMap(decls => decls.get(name) ?? []);
  return (stated.findLast(({ important }) => important) ?? stated.at(-1))?.value;
}

/** Returns a CSS value as an attribute value; null if it declares nothing. */
function statedValue(source: SvgSource, element: Element, written: string | undefined): string | null {
  if (!written) return null;
  const value = written.includes('(')
    ? plainValue(written, styleWhereDefined(source, element)).trim()
    : written;
  if (element.localName !== 'path') return LENGTH.test(value) ? value : null;
  return value === 'none' ? '' : (PATH.exec(value)?.[2] ?? null);
}
