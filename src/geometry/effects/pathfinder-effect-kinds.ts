import type { PathfinderKind } from '../../engines/geometry/pathfinder-operations';

/** The kinds of the Pathfinder effect, in menu order. The first five produce a single shape. */
export const PATHFINDER_EFFECT_KINDS = [
  { kind: 'unite', label: 'Add' },
  { kind: 'intersect', label: 'Intersect' },
  { kind: 'exclude', label: 'Exclude' },
  { kind: 'minusFront', label: 'Subtract' },
  { kind: 'minusBack', label: 'Minus Back' },
  { kind: 'divide', label: 'Divide' },
  { kind: 'trim', label: 'Trim' },
  { kind: 'merge', label: 'Merge' },
  { kind: 'crop', label: 'Crop' },
  { kind: 'outline', label: 'Outline' },
] as const satisfies { kind: PathfinderKind; label: string }[];
