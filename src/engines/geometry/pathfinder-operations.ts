import type { Node, StyleFields } from '../../core/document/node';
import { GeomOp, type GeomResult, type GeomShape } from './geometry-codec';

/** The engine's operations for the Pathfinder commands and the live Pathfinder effect. */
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

/** Whether the operation combines all shapes into one. The others cut shapes into pieces. */
export function isCombining(kind: PathfinderKind): boolean {
  return PATHFINDER_OPS[kind] <= GeomOp.MINUS_BACK;
}

/**
 * Returns the operand whose appearance the combined shape gets: the one named by the engine, or the topmost
 * painted one if that has no paint, as with clipping paths.
 */
export function lookOwner<T>(operands: readonly T[], named: number, isPainted: (operand: T) => unknown): T {
  return [operands[named], ...operands.toReversed()].find(isPainted) ?? operands[named];
}

type PieceStyle = Partial<StyleFields> & Pick<Node, 'appearance'>;

/** Whether a shape has a fill and so hides what is below it. */
export const hasFill = ({ fill, appearance }: PieceStyle): boolean =>
  !!fill || !!appearance?.some(({ type, base }) => type === 'fill' && !base);

/** Returns the operand whose appearance a piece gets: the topmost one with a fill at this place. */
export function seenOperand({ owner, cover }: GeomResult, isFilled: (operand: number) => unknown): number {
  return isFilled(owner) ? owner : (cover.findLast(isFilled) ?? owner);
}

/**
 * Converts operands for the engine.
 * - Combining operations treat shapes with the same `member`, such as the letters of a word, as one.
 * - Cutting operations use unfilled lines only as cutters.
 * - Merge joins shapes of the same color.
 * - Trim and Merge remove hidden parts, and drop shapes without a fill, which can't hide anything.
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

/** Returns a key for a solid fill, or null for any other fill. */
export function solidFillKey(style: Partial<StyleFields>): string | null {
  const { fill } = style;
  return fill?.type === 'solid' ? `${fill.color.toLowerCase()}|${fill.opacity ?? 1}` : null;
}
