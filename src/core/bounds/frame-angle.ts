import type { Node } from '../document/node';
import { angleThroughMatrix, normalizeAngle } from './rects';

/** The angle of the frame in which a node is upright; 0 for one that was never turned. */
export function frameAngleOf(node: Node | null | undefined): number {
  if (!node) return 0;
  if (typeof node.frameAngle === 'number') return normalizeAngle(node.frameAngle);
  if ((node.type === 'text' || node.type === 'image') && node.transform)
    return angleThroughMatrix(0, node.transform);
  if (node.type === 'path' && node.shape && 'angle' in node.shape && node.shape.angle)
    return normalizeAngle(node.shape.angle);
  return 0;
}
