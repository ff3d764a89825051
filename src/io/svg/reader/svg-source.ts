import { getOrMake } from '../../../base/get-or-make';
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
 * Work that the caller can interrupt at every step. If a step yields a promise, the caller may wait for it,
 * which improves the result but isn't required.
 */
export type Steps<T> = Generator<Promise<unknown> | undefined, T>;

/** Runs all steps synchronously, without waiting for promises. */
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

/** The box that a transform refers to for its origin and percentages. */
interface ReferenceBox extends Viewport {
  x?: number;
  y?: number;
}

/** Values that an element inherits from its ancestors. */
export interface WalkContext extends Viewport {
  /** From the element's user space to the document. */
  ctm: Matrix;
  style: ComputedStyle;
  /** The nesting depth of the element. */
  depth: number;
  /** Elements that are being shown by a reference, to prevent endless recursion. */
  useStack: ReadonlySet<Element>;
  /**
   * The element is one of the fills and strokes of an appearance stack, each of which keeps its own opacity.
   */
  isInStack?: boolean;
  /** The group with the attributes of the stack, if other groups lie between it and the fills and strokes. */
  stackAround?: Element;
  /**
   * Returns the paints for `context-fill` and `context-stroke`: those of the element that uses a marker or
   * reference.
   */
  shown?: () => { fill: Paint | null; stroke: Paint | null };
}

/** Functions for elements that convert others. Passed in to avoid circular imports. */
export interface Walk {
  convertElement(source: SvgSource, element: Element, context: WalkContext): Steps<string[]>;
  /** Converts the children of an element. */
  convertChildren(source: SvgSource, parent: Element, context: WalkContext): Steps<string[]>;
}

/** An SVG document with its styles and references, and the artwork created from it. */
export class SvgSource {
  readonly svg: Element;
  readonly art: ImportedArtwork;
  readonly walk: Walk;
  /** Symbols that are used in the drawing. */
  readonly shownSymbols = new Set<Element>();
  /** Bounding boxes of elements whose transform depends on their own box, in the space of their parent. */
  readonly ownBoxes = new Map<Element, Rect | null>();
  /** The number of elements in the file. */
  readonly count: number;
  /** The size of the outermost viewport. */
  width = 100;
  height = 100;
  /** All rules of the file's style sheets. */
  readonly rules: readonly StyleRule[];
  private readonly matcher: StyleMatcher;
  /** Styles by that of the parent. Thousands of elements usually share a few styles. */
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

  /** Returns the rules that match an element, the strongest last. */
  rulesOf(element: Element): readonly StyleRule[] {
    return this.matcher.rulesOf(element);
  }

  styleOf(element: Element, parent: ComputedStyle): ComputedStyle {
    const rules = this.rulesOf(element);
    const looks = looksOf(element, rules);
    const known = getOrMake(this.styles, parent, () => new Map());
    return getOrMake(known, looks, () => computeStyle(element, parent, rules));
  }

  /** Returns the element that a value such as `url(#id)` refers to, if it has one of the given names. */
  referenced(value: string, ...names: string[]): Element | null {
    const id = urlReference(value);
    const element = id === null ? null : this.byId(id);
    return element && names.includes(element.localName) ? element : null;
  }

  /** Returns the element of this file that the `href` of another one refers to. */
  target(element: Element): Element | null {
    const id = hrefId(hrefOf(element));
    return id ? this.byId(id) : null;
  }

  /**
   * Returns an element, followed by those that it refers to in turn. Gradients and patterns inherit
   * attributes this way.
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

/** Returns an attribute of the first element that has it. */
export function chainAttribute(chain: readonly Element[], name: string): string | null {
  return chain.find(element => element.hasAttribute(name))?.getAttribute(name) ?? null;
}

/** Parses lengths of an element. Percentages refer to the surrounding viewport. */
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

  /** For lengths without a direction, such as radii and stroke widths. */
  diagonal(value: string | null, fallback = 0): number {
    const ref = diagonalOf(this.viewport);
    return svgLength(value, { ref, fontSize: this.fontSize, fallback });
  }
}

export function diagonalOf({ width, height }: Viewport): number {
  return Math.hypot(width, height) / Math.SQRT2;
}

/** Parses a view box; null if it is invalid. */
export function viewBoxOf(text: string | null): [number, number, number, number] | null {
  const [x, y, w, h, ...others] = parseNumberList(text);
  return w > 0 && h > 0 && !others.length ? [x, y, w, h] : null;
}

/**
 * Returns the matrix of an element's transform, from its style or else its attribute; null if it has none.
 */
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

/** Adds the CSS properties `translate`, `rotate` and `scale`, which are applied before `transform`. */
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
