import type { Node, NodePatch, StyleFields } from '../../core/document/node';
import type { ColorFields, Paint } from '../../core/document/paint-types';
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

/** Which operand's fill is seen on a piece: one without a fill lets those beneath it through. */
export function seenFill({ owner, cover }: GeomResult, isFilled: (operand: number) => unknown): number {
  return isFilled(owner) ? owner : (cover.findLast(isFilled) ?? owner);
}

/**
 * The look of a piece of a shape without a fill: its line around the fill that is seen through it, which stays as faint. The
 * line doesn't fade with it, as far as the fill can do so by itself.
 */
export function lookThrough<Look extends NodePatch | Partial<StyleFields>>(above: Look, filled: Look): Look {
  if (above === filled) return above;
  const { fill, opacity = 1, blendMode = 'normal', overprintFill }: NodePatch = filled;
  const look = { ...above, ...(overprintFill && { overprintFill }) };
  const part = opacity / (above.opacity ?? 1);
  const faded = above.stroke && (above.blendMode ?? 'normal') === blendMode && part <= 1 && fade(fill, part);
  return faded ? { ...look, fill: faded } : { ...look, fill, opacity, blendMode };
}

function fade(paint: Paint | null | undefined, part: number): Paint | null | undefined {
  const faded = <Color extends ColorFields>(color: Color): Color => ({
    ...color,
    opacity: (color.opacity ?? 1) * part,
  });
  if (!paint || part === 1) return paint;
  if (paint.type === 'solid') return faded(paint);
  return 'stops' in paint ? { ...paint, stops: paint.stops.map(faded) } : null;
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
