import type { Paint } from '../../../core/document/paint-types';
import { multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { parseNumberList, svgLength } from '../../../engines/svg/lengths';
import { holdsOnScreen } from '../../../engines/svg/media-queries';
import { hrefId, hrefOf, urlReference } from '../../../engines/svg/parse-svg';
import { parseStyleSheet, StyleMatcher, type StyleRule } from '../../../engines/svg/style-sheets';
import { parseTransformList } from '../../../engines/svg/transform-list';
import { type ComputedStyle, computeStyle, looksOf } from './computed-style';
import type { ImportedArtwork } from './imported-artwork';

/**
 * Work that whoever runs it may interrupt at every step. Where a step gives a promise, what comes next is better for
 * waiting, but doesn't need to.
 */
export type Steps<T> = Generator<Promise<unknown> | undefined, T>;

/** Does work in one go, without waiting for anything. */
export function atOnce<T>(steps: Steps<T>): T {
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}

/** The size in user units that percentages refer to. */
export interface Viewport {
  width: number;
  height: number;
}

/** What a transform measures itself by: its origin, and shares of a length. */
interface ReferenceBox extends Viewport {
  x?: number;
  y?: number;
}

/** What an element takes over from those around it. */
export interface WalkContext extends Viewport {
  /** From the element's user space to the document. */
  ctm: Matrix;
  style: ComputedStyle;
  /** How many elements stand around this one. */
  depth: number;
  /** Elements that are being repeated by a reference, so that none repeats itself. */
  uses: ReadonlySet<Element>;
  /** The element is one of the fills and strokes of one object, each of which keeps its own transparency. */
  isInStack?: boolean;
  /** The strokes of that object have to stay strokes, by which it is known. Outlined letters are never one object again. */
  keepsStrokes?: boolean;
  /** The group that tells of those, while others lie between it and them. */
  stackAround?: Element;
  /** What `context-fill` and `context-stroke` mean: the paints of what shows a marker or a reference. */
  shown?: () => { fill: Paint | null; stroke: Paint | null };
}

/** What elements need of the walk that has led to them, to show others in their turn. */
export interface Walk {
  convertElement(source: SvgSource, element: Element, context: WalkContext): Steps<string[]>;
  /** Converts what stands below an element. */
  convertChildren(source: SvgSource, parent: Element, context: WalkContext): Steps<string[]>;
}

/** One SVG document with its styles and references, and the artwork that is made of it. */
export class SvgSource {
  readonly svg: Element;
  readonly art: ImportedArtwork;
  readonly walk: Walk;
  /** Symbols that something has shown. */
  readonly shownSymbols = new Set<Element>();
  /** The boxes of elements that are transformed by their own, in the space around them. */
  readonly ownBoxes = new Map<Element, Rect | null>();
  /** How many elements the file has. */
  readonly count: number;
  /** The size of the outermost viewport. */
  width = 100;
  height = 100;
  /** All rules of its style sheets. */
  readonly rules: readonly StyleRule[];
  private readonly matcher: StyleMatcher;
  /** Styles by those of the parents: most of thousands of elements look like one of a few. */
  private readonly styles = new WeakMap<ComputedStyle, Map<string, ComputedStyle>>();

  constructor(svg: Element, art: ImportedArtwork, walk: Walk) {
    this.svg = svg;
    this.art = art;
    this.walk = walk;
    this.count = svg.getElementsByTagName('*').length;
    const sheets = Array.from(svg.getElementsByTagName('style'))
      .filter(
        sheet =>
          /^(text\/css)?$/i.test(sheet.getAttribute('type') ?? '') &&
          holdsOnScreen(sheet.getAttribute('media') ?? ''),
      )
      .map(sheet => sheet.textContent);
    this.rules = parseStyleSheet(sheets.join('\n'));
    this.matcher = new StyleMatcher(this.rules);
  }

  /** The rules that apply to an element, the strongest last. */
  rulesOf(element: Element): readonly StyleRule[] {
    return this.matcher.rulesOf(element);
  }

  styleOf(element: Element, parent: ComputedStyle): ComputedStyle {
    const rules = this.rulesOf(element);
    const looks = looksOf(element, rules);
    let known = this.styles.get(parent);
    if (!known) this.styles.set(parent, (known = new Map()));
    let style = known.get(looks);
    if (!style) known.set(looks, (style = computeStyle(element, parent, rules)));
    return style;
  }

  /** The element that a value like `url(#id)` refers to, if it has one of the given names. */
  referenced(value: string, ...names: string[]): Element | null {
    const id = urlReference(value);
    const element = id === null ? null : this.byId(id);
    return element && names.includes(element.localName) ? element : null;
  }

  /** The element of this file that another one refers to by its `href`. */
  target(element: Element): Element | null {
    const id = hrefId(hrefOf(element));
    return id ? this.byId(id) : null;
  }

  /**
   * An element, then those that it refers to one after the other, as gradients and patterns do to share what they say.
   */
  chain(element: Element, limit: number, ...names: string[]): Element[] {
    const found: Element[] = [];
    for (let next: Element | null = element; next && found.length < limit; next = this.target(next)) {
      if (!names.includes(next.localName) || found.includes(next)) break;
      found.push(next);
    }
    return found;
  }

  private byId(id: string): Element | null {
    return this.svg.ownerDocument.getElementById(id);
  }
}

/** The first of several elements that has an attribute decides on it. */
export function chainAttribute(chain: readonly Element[], name: string): string | null {
  return chain.find(element => element.hasAttribute(name))?.getAttribute(name) ?? null;
}

/** Reads lengths of an element; percentages refer to the viewport around it. */
export class Lengths {
  private readonly viewport: Viewport;
  private readonly fontSize: number;

  constructor(viewport: Viewport, style: ComputedStyle) {
    this.viewport = viewport;
    this.fontSize = style['font-size'];
  }

  x(value: string | null, fallback = 0): number {
    return svgLength(value, { ref: this.viewport.width, fontSize: this.fontSize, fallback });
  }

  y(value: string | null, fallback = 0): number {
    return svgLength(value, { ref: this.viewport.height, fontSize: this.fontSize, fallback });
  }

  /** For what runs in no direction, such as radii and stroke widths. */
  diagonal(value: string | null, fallback = 0): number {
    const ref = diagonalOf(this.viewport);
    return svgLength(value, { ref, fontSize: this.fontSize, fallback });
  }
}

export function diagonalOf({ width, height }: Viewport): number {
  return Math.hypot(width, height) / Math.SQRT2;
}

/** The view box of an element; null without a sound one. */
export function viewBoxOf(text: string | null): [number, number, number, number] | null {
  const [x, y, w, h, ...others] = parseNumberList(text);
  return w > 0 && h > 0 && !others.length ? [x, y, w, h] : null;
}

/** The matrix of an element's own transform, from its style or else its attribute; null without any. */
export function elementTransform(
  element: Element,
  style: ComputedStyle,
  box: ReferenceBox,
  attribute = 'transform',
): Matrix | null {
  const stated = style.transform || element.getAttribute(attribute);
  const text = attribute === 'transform' ? withOwnTransforms(style, stated) : stated;
  if (!text || text === 'none') return null;
  const matrix = parseTransformList(text, box);
  const [left, top] = style['transform-origin'] ? transformOrigin(style, box) : [0, 0];
  const [x, y] = [left + (box.x ?? 0), top + (box.y ?? 0)];
  if (!x && !y) return matrix;
  return multiplyMatrix(multiplyMatrix(translateMatrix(x, y), matrix), translateMatrix(-x, -y));
}

/** Styles may also move, turn and scale an element by properties of their own, which come before its transform. */
function withOwnTransforms(
  { translate, rotate, scale }: ComputedStyle,
  transform: string | null,
): string | null {
  if (!translate && !rotate && !scale) return transform;
  const functions = Object.entries({ translate, rotate: rotate.replace(/^\s*z\b|\bz\s*$/i, ''), scale });
  const list = functions.flatMap(([name, value]) => (value && value !== 'none' ? `${name}(${value})` : []));
  return transform && transform !== 'none' ? [...list, transform].join(' ') : list.join(' ');
}

function transformOrigin(style: ComputedStyle, { width, height }: Viewport): [number, number] {
  const fontSize = style['font-size'];
  let x: number | undefined;
  let y: number | undefined;
  for (const word of style['transform-origin'].toLowerCase().split(/\s+/).slice(0, 2)) {
    if (word === 'left' || word === 'right') x = word === 'left' ? 0 : width;
    else if (word === 'top' || word === 'bottom') y = word === 'top' ? 0 : height;
    else {
      const ref = x === undefined ? width : height;
      const at = word === 'center' ? ref / 2 : svgLength(word, { ref, fontSize });
      if (x === undefined) x = at;
      else y = at;
    }
  }
  return [x ?? width / 2, y ?? height / 2];
}
