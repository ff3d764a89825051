import { isPathOrCompound } from '../../../core/document/appearance';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node, TextNode } from '../../../core/document/node';
import { rawSubpaths } from '../../../core/live/path-effects';
import { valuesEqual } from '../../../engines/type/layout/styled-ranges';
import { isBeyondWeights } from './lineweights';

/** The copies of which each shows one paint of an object, from the lowest; none where a node is no such copy. */
function paintedCopies(view: DocumentView, node: Node): Node[] {
  const ids = (node.source && view.get(node.source)?.children) || [];
  const copies = ids.includes(node.id) ? ids.flatMap(id => view.get(id) ?? []) : [];
  return copies.some(({ appearanceItem }) => appearanceItem) ? copies : [];
}

/**
 * Whether a text is there only for the lines around letters that another copy of it shows. Texts can't have such lines in
 * drawings: it would be engraved twice.
 */
export function onlyOutlinesLetters(view: DocumentView, text: TextNode): boolean {
  const showsLetters = (copy: Node) => copy.type === 'text' && !!copy.fill && copy.text === text.text;
  return !text.fill && paintedCopies(view, text).some(showsLetters);
}

/**
 * Whether another paint of the same object hides this one's outline, in files that hold lines only: nobody would see it, and
 * machines would cut there twice.
 */
export function isCutTwice(view: DocumentView, node: Node, r12: boolean): boolean {
  // Old files know no widths but those of polylines.
  const widthOf = ({ stroke, strokeWidth = 0 }: Node) =>
    !stroke ? -1 : r12 && !isBeyondWeights(strokeWidth) ? 0 : strokeWidth;
  const copies = paintedCopies(view, node);
  const place = copies.findIndex(({ id }) => id === node.id);
  return copies.some((copy, i) => {
    const hides = i > place ? widthOf(copy) >= widthOf(node) : !node.stroke && !!copy.stroke;
    return hides && !copy.dash?.length && hasSameOutline(view, copy, node);
  });
}

function hasSameOutline(view: DocumentView, a: Node, b: Node): boolean {
  if (a.type === 'text')
    return b.type === 'text' && a.text === b.text && valuesEqual(a.transform, b.transform);
  return isPathOrCompound(a) && a.type === b.type && valuesEqual(rawSubpaths(view, a), rawSubpaths(view, b));
}
