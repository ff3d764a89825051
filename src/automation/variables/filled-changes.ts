import type { Node, NodePatch } from '../../core/document/node';
import { invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import { isGraph } from '../../live/graph/graph-record';

/**
 * Adapts a user's change of a bound object to another data set. The object keeps its picture, graph data and
 * visibility there, but a moved picture moves there, too.
 */
export function changeInOtherDataSet(old: Node, now: Node, there: NodePatch): NodePatch | null {
  if (!now.bindings) return null;
  const { image, visibility, graph } = now.bindings;
  return {
    ...(visibility && { hidden: old.hidden }),
    ...(image && pictureFields(old, now, there)),
    ...(graph && isGraph(old) && isGraph(now) && { live: { ...now.live, ...numbersOf(old.live) } }),
  } as NodePatch;
}

const numbersOf = ({ data, decimal }: { data?: unknown; decimal?: unknown }) => ({ data, decimal });

function pictureFields(old: Node, now: Node, there: NodePatch): NodePatch | null {
  if (old.type !== 'image' || now.type !== 'image') return null;
  const { asset, link, width, height, frame, transform } = old;
  const own = (there as Partial<typeof now>).transform;
  const isMoved = asset === now.asset && transform !== now.transform && own;
  const moved = isMoved && multiplyMatrix(multiplyMatrix(now.transform, invertMatrix(transform)), own);
  return { asset, link, width, height, frame, transform: moved || transform } as NodePatch;
}
