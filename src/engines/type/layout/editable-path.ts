import { createPath } from '../../../core/document/create-node';
import type { Node, PathNode, TextNode } from '../../../core/document/node';
import type { TextNodeFields } from '../../../core/document/text-types';
import { makeAnchor, subpathBounds, transformAnchors } from '../../../core/geometry/curves';
import { invertMatrix } from '../../../core/geometry/matrix';
import type { Anchor } from '../../../core/geometry/types';
import { hasAreaShape, isRectangle } from './area-shape';

const ofTexts = new WeakMap<TextNode, PathNode | null>();

/**
 * The path whose points can be edited in an object: itself, the curve beneath type on a path, or the outline of an area
 * text. That of a text has the text's id and lies where it is seen; `reshapePath` writes it back.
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

/** What changes in a text that runs along, or fills, a path with these anchors, which lie where they are seen. */
export function reshapedText(node: TextNode, seen: readonly Anchor[]): Partial<TextNodeFields> {
  const anchors = transformAnchors(seen, invertMatrix(node.transform));
  if (node.kind === 'path') return { pathAnchors: anchors };
  const { x, y, w: width, h: height } = subpathBounds(anchors, true)!;
  const patch = { x, y, width, height, areaPath: isRectangle(anchors) ? undefined : anchors };
  if (!node.areaOptions?.autoSize || Math.abs(height - node.height) < 1e-6) return patch;
  const { autoSize: _, ...areaOptions } = node.areaOptions;
  return { ...patch, areaOptions };
}

function outlineOf(node: TextNode): readonly Anchor[] | null {
  if (node.kind === 'path') return node.pathAnchors?.length ? node.pathAnchors : null;
  // Vertical type fills the box of its frame, whatever outline that has.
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
