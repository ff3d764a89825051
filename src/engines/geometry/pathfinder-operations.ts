import type { Node, StyleFields } from '../../core/document/node';
import { GeomOp, type GeomResult, type GeomShape } from './geometry-codec';
import { solidFillKey } from './results';

/** The engine's operations behind the Pathfinder commands and the live Pathfinder, by the names of their kinds. */
export const PATHFINDER_OPS = {
  unite: GeomOp.UNITE,
  minusFront: GeomOp.MINUS_FRONT,
  intersect: GeomOp.INTERSECT,
  exclude: GeomOp.EXCLUDE,
  minusBack: GeomOp.MINUS_BACK,
  divide: GeomOp.DIVIDE,
  trim: GeomOp.TRIM,
  merge: GeomOp.MERGE,
  crop: GeomOp.CROP,
  outline: GeomOp.OUTLINE,
} as const;

export type PathfinderKind = keyof typeof PATHFINDER_OPS;

/** Whether the operation makes one shape of many; the others cut shapes into pieces. */
export function isCombining(kind: PathfinderKind): boolean {
  return PATHFINDER_OPS[kind] <= GeomOp.MINUS_BACK;
}

/**
 * Which operand lends its look to the shape that was made of all: the one that the engine names or, where that has no
 * paint, as a path that clips a group, the uppermost one that has.
 */
export function lookOwner<T>(operands: readonly T[], named: number, isPainted: (operand: T) => unknown): T {
  return [operands[named], ...operands.toReversed()].find(isPainted) ?? operands[named];
}

type PieceStyle = Partial<StyleFields> & Pick<Node, 'appearance'>;

/** Whether a shape hides what lies beneath it. */
export const hasFill = ({ fill, appearance }: PieceStyle): boolean =>
  !!fill || !!appearance?.some(({ type, base }) => type === 'fill' && !base);

/** Which operand a piece looks like: the uppermost one with a fill there, since others let that be seen. */
export function seenOperand({ owner, cover }: GeomResult, isFilled: (operand: number) => unknown): number {
  return isFilled(owner) ? owner : (cover.findLast(isFilled) ?? owner);
}

/**
 * What the engine gets to see. Shapes are combined as one where they stand in the same `member`, as the letters of a word.
 * Where shapes are cut, mere lines only cut, and Merge joins what has one colour. Trim and Merge take away what is hidden
 * by others, and leave out shapes that have no fill to hide anything.
 */
export function pathfinderShapes(
  kind: PathfinderKind,
  operands: readonly { style: PieceStyle; shape: GeomShape; member?: string }[],
): GeomShape[] {
  const cuts = !isCombining(kind);
  const keys = new Map<string, number>();
  return operands.map(({ style, shape, member }) => {
    const together = cuts ? kind === 'merge' && solidFillKey(style) : member;
    if (together && !keys.has(together)) keys.set(together, keys.size);
    const string = cuts && !hasFill(style) && shape.subpaths.every(({ closed }) => !closed);
    const isLeftOut = (kind === 'trim' || kind === 'merge') && !string && !hasFill(style);
    const subpaths = isLeftOut ? [] : shape.subpaths;
    return { ...shape, subpaths, string, key: together ? keys.get(together)! : -1 };
  });
}
