import { identityMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { type ComputedStyle, SVG_STYLE_DEFAULTS } from './computed-style';
import { elementTransform, type SvgSource, type Viewport } from './svg-source';

/**
 * Returns the style of an element at its place in the file. The contents of patterns, markers, masks and clip
 * paths inherit from there, not from the element that uses them. Ancestors of `top` are ignored.
 */
export function styleWhereDefined(source: SvgSource, element: Element, top?: Element): ComputedStyle {
  const line: Element[] = [];
  for (let each: Element | null = element; each; each = each.parentElement) {
    line.push(each);
    if (each === top || each === source.svg) break;
  }
  return line.reduceRight((style, each) => source.styleOf(each, style), SVG_STYLE_DEFAULTS);
}

/**
 * Returns the transform of a gradient or pattern. In a chain of references, the first element that has one
 * wins.
 */
export function chainTransform(
  source: SvgSource,
  chain: readonly Element[],
  viewport: Viewport,
  attribute: string,
): Matrix {
  for (const each of chain) {
    const matrix = elementTransform(each, styleWhereDefined(source, each), viewport, attribute);
    if (matrix) return matrix;
  }
  return identityMatrix();
}
