import type { Vec3 } from './space';

/** The least box around a part of a solid, along the axes of the solid before it is turned. */
export interface Box {
  least: Vec3;
  most: Vec3;
}

export function boxOf(places: Iterable<Vec3>): Box {
  const [least, most] = [
    [Infinity, Infinity, Infinity],
    [-Infinity, -Infinity, -Infinity],
  ];
  for (const place of places)
    for (let axis = 0; axis < 3; axis++) {
      if (place[axis] < least[axis]) least[axis] = place[axis];
      if (place[axis] > most[axis]) most[axis] = place[axis];
    }
  return { least: least as unknown as Vec3, most: most as unknown as Vec3 };
}

/**
 * Sorts boxes into groups, each of which can be painted over those before it, wherever a plane between boxes allows it:
 * the letters of a word, and the bands of a bevel. Only inside of a group faces can hide each other in both ways. `eye`
 * is where the viewer is, along the axes of the boxes; what is infinite there has no perspective.
 */
export function separateBodies(boxes: readonly Box[], eye: Vec3, tolerance: number): number[][] {
  const split = (group: number[], axis: number, uncut: number): number[][] => {
    if (group.length < 2 || uncut > 2) return [group];
    const runs = runsAlong(boxes, group, axis, tolerance);
    const next = (axis + 1) % 3;
    if (runs.length < 2) return split(group, next, uncut + 1);
    // What is before the viewer and what is behind don't hide each other.
    const before = runs.filter(({ to }) => to <= eye[axis]);
    const behind = runs.filter(({ from, to }) => to > eye[axis] && from >= eye[axis]).reverse();
    const around = runs.filter(({ from, to }) => to > eye[axis] && from < eye[axis]);
    return [...before, ...behind, ...around].flatMap(run => split(run.members, next, 0));
  };
  return split(
    boxes.map((_, i) => i),
    2,
    0,
  );
}

interface Run {
  from: number;
  to: number;
  members: number[];
}

/** Boxes that overlap along an axis, together. */
function runsAlong(boxes: readonly Box[], group: readonly number[], axis: number, tolerance: number): Run[] {
  const sorted = group.toSorted(
    (a, b) => boxes[a].least[axis] - boxes[b].least[axis] || boxes[a].most[axis] - boxes[b].most[axis],
  );
  const runs: Run[] = [];
  for (const index of sorted) {
    const [from, to] = [boxes[index].least[axis], boxes[index].most[axis]];
    const last = runs.at(-1);
    // Flat parts in one plane lie on each other as the artwork does.
    const isBeside =
      last && from >= last.to - tolerance && Math.max(to - from, last.to - last.from) > tolerance;
    if (!last || isBeside) runs.push({ from, to, members: [index] });
    else {
      last.members.push(index);
      last.to = Math.max(last.to, to);
    }
  }
  for (const { members } of runs) members.sort((a, b) => a - b);
  return runs;
}
