import type { Node } from '../document/node';
import { angleThroughMatrix, normalizeAngle } from './rects';

/** Returns the rotation of a node's frame in degrees; 0 if it was never rotated. */
export function frameAngleOf(node: Node | null | undefined): number {
  if (!node) return 0;
  if (typeof node.frameAngle === 'number') return normalizeAngle(node.frameAngle);
  if ((node.type === 'text' || node.type === 'image') && node.transform)
    return angleThroughMatrix(0, node.transform);
  if (node.type === 'path' && node.shape && 'angle' in node.shape && node.shape.angle)
    return normalizeAngle(node.shape.angle);
  return 0;
}
