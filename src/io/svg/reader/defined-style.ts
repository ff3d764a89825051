import { identityMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { type ComputedStyle, SVG_STYLE_DEFAULTS } from './computed-style';
import { elementTransform, type SvgSource, type Viewport } from './svg-source';

/**
 * The style of an element by those around it in the file. What patterns, markers, masks and clipping paths show inherits
 * from there, not from where it is used. Nothing outside of `top` counts, if given.
 */
export function styleWhereDefined(source: SvgSource, element: Element, top?: Element): ComputedStyle {
  const line: Element[] = [];
  for (let each: Element | null = element; each; each = each.parentElement) {
    line.push(each);
    if (each === top || each === source.svg) break;
  }
  return line.reduceRight((style, each) => source.styleOf(each, style), SVG_STYLE_DEFAULTS);
}

/** How gradients or patterns that refer to each other are laid out: the first one that says it decides. */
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
