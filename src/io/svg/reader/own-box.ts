import { invertMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import type { ComputedStyle } from './computed-style';
import { elementTransform, type Steps, type SvgSource, type WalkContext } from './svg-source';

/**
 * Returns the matrix of an element's transform. If the transform depends on the element's bounding box, as in
 * many animated drawings, the element is converted once to measure it.
 */
export function* shownTransform(
  source: SvgSource,
  element: Element,
  style: ComputedStyle,
  parent: WalkContext,
): Steps<Matrix | null> {
  const { art, ownBoxes } = source;
  const matrix = elementTransform(element, style, parent);
  if (!matrix || !/^(fill|stroke|content|border)-box$/.test(style['transform-box'])) return matrix;
  if (!ownBoxes.has(element)) {
    // The element is measured without its own transform.
    ownBoxes.set(element, null);
    const made = yield* source.walk.convertElement(source, element, parent);
    ownBoxes.set(element, art.boundsIn(invertMatrix(parent.ctm), made));
    art.take(made);
  }
  const box = ownBoxes.get(element);
  return box ? elementTransform(element, style, { ...box, width: box.w, height: box.h }) : null;
}
