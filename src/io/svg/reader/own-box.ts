import { invertMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import type { ComputedStyle } from './computed-style';
import { elementTransform, type Steps, type SvgSource, type WalkContext } from './svg-source';

/**
 * The matrix of an element's own transform, also where that measures itself by the box of what the element shows, as
 * those of most animated drawings do.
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
    // The artwork has to be made to measure it, for which the element stays where it is.
    ownBoxes.set(element, null);
    const made = yield* source.walk.convertElement(source, element, parent);
    ownBoxes.set(element, art.boundsIn(invertMatrix(parent.ctm), made));
    art.take(made);
  }
  const box = ownBoxes.get(element);
  return box ? elementTransform(element, style, { ...box, width: box.w, height: box.h }) : null;
}
