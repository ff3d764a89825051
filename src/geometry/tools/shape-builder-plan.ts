import type { GeomResult, GeomShape } from '../../engines/geometry/geometry-codec';

/** What the engine is asked for, so that the picked faces become one shape, or go. */
export interface ShapeBuilderPlan {
  /** All faces of the shapes that change, each with the key of the shape that it becomes part of. */
  shapes: GeomShape[];
  /** For each of them the operand that it stays a part of, or that it is merged. */
  groups: (number | 'merge')[];
  /** The operands that change, in ascending order. */
  affected: number[];
  /** The operand whose look the merged shape takes over. */
  mergeOwner: number;
}

/** Null when the picked faces belong to no shape. */
export function shapeBuilderPlan(
  faces: readonly GeomResult[],
  picked: ReadonlySet<number>,
  first: number,
  isDelete: boolean,
): ShapeBuilderPlan | null {
  const affected = [...new Set([...picked].flatMap(face => faces[face].cover))].sort((a, b) => a - b);
  if (!affected.length) return null;
  const shapes: GeomShape[] = [];
  const groups: ShapeBuilderPlan['groups'] = [];
  const keys = new Map<number | 'merge', number>();
  faces.forEach(({ owner, subpaths }, i) => {
    if (picked.has(i) ? isDelete : !affected.includes(owner)) return;
    const group = picked.has(i) ? 'merge' : owner;
    if (!keys.has(group)) keys.set(group, keys.size);
    shapes.push({ subpaths, filled: true, key: keys.get(group)! });
    groups.push(group);
  });
  return { shapes, groups, affected, mergeOwner: faces[first].owner };
}
