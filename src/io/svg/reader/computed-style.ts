import { svgLength } from '../../../engines/svg/lengths';
import { parseDeclarations, type StyleRule } from '../../../engines/svg/style-sheets';
import { plainValue } from './style-variables';

/** Inherited properties with their initial values. */
const INHERITED = {
  fill: 'black',
  'fill-opacity': '1',
  'fill-rule': 'nonzero',
  stroke: 'none',
  'stroke-width': '1',
  'stroke-opacity': '1',
  'stroke-linecap': 'butt',
  'stroke-linejoin': 'miter',
  'stroke-miterlimit': '4',
  'stroke-dasharray': 'none',
  'stroke-dashoffset': '0',
  color: 'black',
  'font-family': 'sans-serif',
  'font-size': 16,
  'font-weight': 'normal',
  'font-style': 'normal',
  'font-variant': 'normal',
  'letter-spacing': 'normal',
  'text-anchor': 'start',
  direction: 'ltr',
  visibility: 'visible',
  'clip-rule': 'nonzero',
  'text-decoration': 'none',
  'marker-start': '',
  'marker-mid': '',
  'marker-end': '',
  'vector-effect': '',
  'paint-order': '',
  'image-rendering': '',
  'white-space': '',
  'word-spacing': 'normal',
  'dominant-baseline': '',
  'writing-mode': '',
  'font-kerning': '',
  kerning: '',
  'xml:lang': '',
  'xml:space': '',
};

const OWN = {
  'baseline-shift': '',
  'alignment-baseline': '',
  opacity: '',
  display: '',
  'clip-path': '',
  mask: '',
  'mask-type': '',
  filter: '',
  'mix-blend-mode': '',
  isolation: '',
  'stop-color': '',
  'stop-opacity': '',
  'flood-color': '',
  'flood-opacity': '',
  'lighting-color': '',
  background: '',
  'background-color': '',
  overflow: '',
  transform: '',
  translate: '',
  rotate: '',
  scale: '',
  'transform-origin': '',
  'transform-box': '',
};

/**
 * The properties of an element that the importer reads. Empty if neither the element nor its ancestors set
 * them.
 */
export type ComputedStyle = Readonly<typeof INHERITED & typeof OWN>;

export const SVG_STYLE_DEFAULTS: ComputedStyle = Object.freeze({ ...INHERITED, ...OWN });

/**
 * Returns the inherited properties of a style that differ from their initial values, and its variables, as
 * declarations.
 */
export function looksHandedDown(style: ComputedStyle): string[] {
  const handed = Object.entries(style).filter(([name]) => name in INHERITED || name.startsWith('--'));
  return handed
    .filter(([name, value]) => value !== INHERITED[name as keyof typeof INHERITED])
    .map(([name, value]) => `${name}:${value}`);
}

const PROPERTIES: ReadonlySet<string> = new Set(Object.keys(SVG_STYLE_DEFAULTS));

const ONLY_IN_STYLES = new Set([
  'transform',
  'translate',
  'rotate',
  'scale',
  'transform-box',
  'mix-blend-mode',
  'isolation',
  'background',
  'background-color',
]);
/** Properties that can also be attributes. */
const ATTRIBUTES = new Set([...PROPERTIES].filter(name => !ONLY_IN_STYLES.has(name)));

type Values = Record<string, string | number>;

const FONT_SIZES: Readonly<Record<string, number>> = {
  'xx-small': 9,
  'x-small': 10,
  small: 13,
  medium: 16,
  large: 18,
  'x-large': 24,
  'xx-large': 32,
};

const FONT =
  /^\s*((?:(?:italic|oblique|normal|bold|bolder|lighter|small-caps|\d00)\s+)*)([\d.]+[a-z%]*)(?:\s*\/\s*\S+)?\s+(.+)$/i;

/**
 * Returns a key of all style information of an element. Elements with the same key and the same parent style
 * have equal styles.
 */
export function looksOf(element: Element, rules: readonly StyleRule[]): string {
  let looks = '';
  for (const name of element.getAttributeNames())
    if (name === 'style' || ATTRIBUTES.has(name)) looks += `${name}:${element.getAttribute(name)};`;
  for (const { order } of rules) looks += `${order},`;
  return looks;
}

/**
 * Returns the style of an element. `parent` is the style of its parent; `rules` are those that match it, the
 * strongest last.
 */
export function computeStyle(
  element: Element,
  parent: ComputedStyle,
  rules: readonly StyleRule[],
): ComputedStyle {
  const style: Values = { ...parent, ...OWN };
  const written = element.getAttribute('style');
  const blocks = rules.map(({ decls }) => decls);
  if (written) blocks.push(parseDeclarations(written));
  const declareAll = (areVariables: boolean) => {
    for (const important of [false, true])
      for (const decls of blocks)
        for (const [name, decl] of decls)
          if (decl.important === important && name.startsWith('--') === areVariables)
            declare(style, parent, name, decl.value);
  };
  declareAll(true);
  for (const name of element.getAttributeNames())
    if (ATTRIBUTES.has(name)) set(style, parent, name, element.getAttribute(name)!);
  declareAll(false);
  if (typeof style['font-size'] === 'string')
    style['font-size'] = fontSize(style['font-size'], parent['font-size']);
  return style as unknown as ComputedStyle;
}

/** Returns whether a viewport, marker or pattern tile clips its content. */
export function isCutOff({ overflow }: ComputedStyle): boolean {
  return overflow !== 'visible' && overflow !== 'auto';
}

export function fillRuleOf(style: ComputedStyle): 'evenodd' | 'nonzero' {
  return style['fill-rule'] === 'evenodd' ? 'evenodd' : 'nonzero';
}

/** Applies a declaration of a style sheet, including shorthands. */
function declare(style: Values, parent: ComputedStyle, name: string, written: string): void {
  const value = plainValue(written, style);
  if (name.startsWith('--')) style[name] = value;
  else if (name === 'marker') {
    for (const place of ['start', 'mid', 'end']) set(style, parent, `marker-${place}`, value);
  } else if (name === 'font') {
    const [, words, size, family] = FONT.exec(value) ?? [];
    if (!size) return;
    style['font-style'] = /italic|oblique/i.test(words) ? 'italic' : 'normal';
    style['font-variant'] = /small-caps/i.test(words) ? 'small-caps' : 'normal';
    style['font-weight'] = /bolder|bold|lighter|\d00/i.exec(words)?.[0] ?? 'normal';
    style['font-size'] = size;
    style['font-kerning'] = '';
    style['font-family'] = family;
  } else if (name === 'font-variant-caps') set(style, parent, 'font-variant', value);
  else if (PROPERTIES.has(name)) set(style, parent, name, value);
}

/** Returns whether a property has a value other than `none`. */
export function isGiven(value: string): boolean {
  return value !== '' && value !== 'none';
}

function set(style: Values, parent: ComputedStyle, name: string, written: string): void {
  const value = plainValue(written, style).trim();
  if (!value) return;
  const key = name as keyof ComputedStyle;
  const isInherited = name in INHERITED;
  if (value === 'inherit' || (value === 'unset' && isInherited)) style[name] = parent[key];
  else if (value === 'initial' || value === 'unset') style[name] = SVG_STYLE_DEFAULTS[key];
  else style[name] = value;
}

function fontSize(text: string, parent: number): number {
  const key = text.toLowerCase();
  if (key === 'larger') return parent * 1.2;
  if (key === 'smaller') return parent / 1.2;
  const size = FONT_SIZES[key] ?? svgLength(text, { ref: parent, fontSize: parent, fallback: parent });
  return size >= 0 && size < 1e6 ? size : parent;
}
