import { createPath } from '../../../core/document/create-node';
import type { Node, PathNode, TextNode } from '../../../core/document/node';
import type { TextNodeFields } from '../../../core/document/text-types';
import { makeAnchor, subpathBounds, transformAnchors } from '../../../core/geometry/curves';
import { invertMatrix } from '../../../core/geometry/matrix';
import type { Anchor } from '../../../core/geometry/types';
import { hasAreaShape, isRectangle } from './area-shape';
import { frameInBox } from './transform-frame';

const ofTexts = new WeakMap<TextNode, PathNode | null>();

/**
 * Returns the path whose anchors can be edited: the node itself, the path of type on a path, or the outline
 * of an area text. For texts, it has the text's id and is transformed to where it is visible. `reshapePath`
 * saves changes.
 */
export function editablePath(node: Node | undefined): PathNode | null {
  if (node?.type === 'path') return node;
  if (node?.type !== 'text') return null;
  let path = ofTexts.get(node);
  if (path === undefined) {
    const anchors = outlineOf(node);
    const { id, parent } = node;
    const look = { fill: null, stroke: null };
    path = anchors && {
      ...createPath(transformAnchors(anchors, node.transform), isClosed(node), look, { id }),
      parent,
    };
    ofTexts.set(node, path);
  }
  return path;
}

/**
 * Returns the changed fields of a text whose path or outline was edited. `seen` has the anchors where they
 * are visible.
 */
export function reshapedText(node: TextNode, seen: readonly Anchor[]): Partial<TextNodeFields> {
  const anchors = transformAnchors(seen, invertMatrix(node.transform));
  if (node.kind === 'path') return { pathAnchors: anchors };
  const areaPath = isRectangle(anchors) ? undefined : anchors;
  return { areaPath, ...frameInBox(node, subpathBounds(anchors, true)!) };
}

function outlineOf(node: TextNode): readonly Anchor[] | null {
  if (node.kind === 'path') return node.pathAnchors?.length ? node.pathAnchors : null;
  // Vertical text fills the bounding box of its frame.
  if (node.kind !== 'area' || node.vertical) return null;
  if (hasAreaShape(node)) return node.areaPath;
  const { x, y, width, height } = node;
  return [
    makeAnchor(x, y),
    makeAnchor(x + width, y),
    makeAnchor(x + width, y + height),
    makeAnchor(x, y + height),
  ];
}

const isClosed = ({ kind, pathClosed }: TextNode) => kind === 'area' || !!pathClosed;
