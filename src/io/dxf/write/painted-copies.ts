import type { DocumentView } from '../../../core/document/document-view';
import type { Node, TextNode } from '../../../core/document/node';
import { rawSubpaths } from '../../../core/live/path-effects';
import { valuesEqual } from '../../../engines/type/layout/styled-ranges';
import { isBeyondWeights } from './lineweights';
import { isShownWide } from './wide-lines';

/** The copies of which each shows one paint of an object, from the lowest; none where a node is no such copy. */
function paintedCopies(view: DocumentView, node: Node): Node[] {
  const ids = (node.source && view.get(node.source)?.children) || [];
  const copies = ids.includes(node.id) ? ids.flatMap(id => view.get(id) ?? []) : [];
  return copies.some(({ appearanceItem }) => appearanceItem) ? copies : [];
}

/**
 * Whether another copy of a text shows its letters, so that these would be engraved twice: texts have no lines around their letters
 * in drawings, and in those of lines nothing covers what is below.
 */
export function isEngravedTwice(view: DocumentView, text: TextNode, fills: boolean): boolean {
  const copies = paintedCopies(view, text);
  const above = copies.findIndex(({ id }) => id === text.id) + 1;
  const showsLetters = (copy: Node) => copy.type === 'text' && !!copy.fill && copy.text === text.text;
  return (text.fill ? (fills ? [] : copies.slice(above)) : copies).some(showsLetters);
}

/**
 * Whether another paint of the same object hides this one's outline, in files that hold lines only: nobody would see it, and
 * machines would cut there twice. Letters count as the outlines that they are written as.
 */
export function isCutTwice(view: DocumentView, node: Node, r12: boolean): boolean {
  const copies = paintedCopies(view, node);
  const place = copies.findIndex(({ id }) => id === node.id);
  if (place < 0) return false;
  // Old files know no widths but those of polylines.
  const widthOf = ({ stroke, strokeWidth = 0 }: Node) =>
    !stroke ? -1 : r12 && !isBeyondWeights(strokeWidth) ? 0 : strokeWidth;
  const [own] = partsOf(view, node);
  return copies.some((copy, i) => {
    const [part] = partsOf(view, copy);
    if (i === place || !own || !part || part.dash?.length) return false;
    const hides = i > place ? widthOf(part) >= widthOf(own) : !own.stroke && !!part.stroke;
    return hides && hasSameOutline(view, copy, node);
  });
}

/** Whether a fill lies over a wide line along the same outline, which nothing covers in files that hold lines only. */
export function liesOverWideLine(view: DocumentView, node: Node, r12: boolean): boolean {
  const copies = paintedCopies(view, node);
  const place = copies.findIndex(({ id }) => id === node.id);
  if (place < 0 || !partsOf(view, node).some(({ fill }) => fill)) return false;
  return copies.slice(0, place).some(copy => {
    const isWide = partsOf(view, copy).some(part => isShownWide(part, r12));
    return isWide && hasSameOutline(view, copy, node) && !isCutTwice(view, copy, r12);
  });
}

/** Whether this is the fill that is seen of an object, and no stroke. */
export function isSeenFill(view: DocumentView, node: Node): boolean {
  const copies = paintedCopies(view, node);
  const above = copies.slice(copies.findIndex(({ id }) => id === node.id) + 1);
  return !!node.fill && !node.stroke && !above.some(({ fill }) => fill);
}

/** What a copy consists of: effects can make a group of it, whose parts are painted alike. */
function partsOf(view: DocumentView, copy: Node): Node[] {
  return copy.type === 'group' ? copy.children.flatMap(id => partsOf(view, view.get(id)!)) : [copy];
}

function hasSameOutline(view: DocumentView, a: Node, b: Node): boolean {
  if (a.type === 'text')
    return b.type === 'text' && a.text === b.text && valuesEqual(a.transform, b.transform);
  const [one, other] = [a, b].map(copy => partsOf(view, copy).flatMap(part => rawSubpaths(view, part)));
  return one.length > 0 && valuesEqual(one, other);
}
