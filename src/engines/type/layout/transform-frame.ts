import type { TextNode } from '../../../core/document/node';
import type { TextNodeFields } from '../../../core/document/text-types';
import { subpathBounds, transformAnchors } from '../../../core/geometry/curves';
import { applyMatrix, IDENTITY_MATRIX, invertMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { hasAreaShape } from './area-shape';

/**
 * Returns a patch that moves or scales a text frame without changing its letters. Returns null if the matrix
 * has to be applied to the node's transform instead.
 */
export function transformTextFrame(node: TextNode, matrix: Readonly<Matrix>): Partial<TextNodeFields> | null {
  const own = node.transform ?? IDENTITY_MATRIX;
  const [a, b, c, d] = own;
  const isUpright = a === 1 && b === 0 && c === 0 && d === 1;
  // Area text keeps the size that its letters were scaled to.
  if (!isUpright && node.kind !== 'area') return null;

  const inner = multiplyMatrix(invertMatrix(own), multiplyMatrix(matrix, own));
  if (node.kind === 'path' && node.pathAnchors?.length) {
    return { pathAnchors: transformAnchors(node.pathAnchors, inner) };
  }
  if (node.kind !== 'area' || node.vertical) return null;
  if (Math.abs(inner[1]) > 1e-7 || Math.abs(inner[2]) > 1e-7 || !(inner[0] > 0) || !(inner[3] > 0))
    return null;
  if (hasAreaShape(node)) {
    const areaPath = transformAnchors(node.areaPath, inner);
    return { areaPath, ...frameInBox(node, subpathBounds(areaPath, true)!) };
  }
  const corner = applyMatrix(inner, node.x, node.y);
  const opposite = applyMatrix(inner, node.x + node.width, node.y + node.height);
  return frameInBox(node, { ...corner, w: opposite.x - corner.x, h: opposite.y - corner.y });
}

/** Returns the fields of a frame that fills a box. Once its height is changed, it no longer follows the text. */
export function frameInBox(node: TextNode, { x, y, w: width, h: height }: Rect): Partial<TextNodeFields> {
  const fields = { x, y, width, height };
  if (!node.areaOptions?.autoSize || Math.abs(height - node.height) < 1e-6) return fields;
  const { autoSize: _, ...areaOptions } = node.areaOptions;
  return { ...fields, areaOptions };
}
