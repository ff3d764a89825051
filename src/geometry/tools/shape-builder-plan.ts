import type { GeomResult, GeomShape } from '../../engines/geometry/geometry-codec';
import { seenOperand } from '../../engines/geometry/pathfinder-operations';

/** The input for the engine to merge or delete the picked faces. */
export interface ShapeBuilderPlan {
  /** The faces of all changing shapes. Each has the key of the shape that it becomes part of. */
  shapes: GeomShape[];
  /** For each of these faces, the operand that it stays part of, or `merge`. */
  groups: (number | 'merge')[];
  /** The indexes of the changing operands, in ascending order. */
  affected: number[];
  /** The operand whose attributes the merged shape gets. */
  mergeOwner: number;
}

/**
 * Returns the plan, or null if the picked faces belong to no shape. Other faces stay with the shapes that are
 * visible there; unfilled shapes don't hide those below them.
 */
export function shapeBuilderPlan(
  faces: readonly GeomResult[],
  picked: ReadonlySet<number>,
  first: number,
  isDelete: boolean,
  isFilled: (operand: number) => boolean,
): ShapeBuilderPlan | null {
  const affected = [...new Set([...picked].flatMap(face => faces[face].cover))].sort((a, b) => a - b);
  if (!affected.length) return null;
  const shapes: GeomShape[] = [];
  const groups: ShapeBuilderPlan['groups'] = [];
  const keys = new Map<number | 'merge', number>();
  const add = ({ subpaths }: GeomResult, group: number | 'merge') => {
    if (!keys.has(group)) keys.set(group, keys.size);
    shapes.push({ subpaths, filled: true, key: keys.get(group)! });
    groups.push(group);
  };
  faces.forEach((face, i) => {
    if (!picked.has(i)) {
      const seen = face.cover.slice(Math.max(0, face.cover.findLastIndex(isFilled)));
      for (const operand of seen) if (affected.includes(operand)) add(face, operand);
    } else if (!isDelete) add(face, 'merge');
  });
  return { shapes, groups, affected, mergeOwner: seenOperand(faces[first], isFilled) };
}
