import type { Node, StyleFields } from '../../core/document/node';
import type { PaintedSubpath, StyledSubpaths } from '../../core/document/styled-outlines';
import type { PathEffectContext } from '../../core/live/path-effect-registry';
import { groupSubpathsByPaint } from '../../core/live/path-effects';
import { registerVectorEffect } from '../../effects/vector-effect';
import { GeomOp, type GeomOpCode, type GeomShape } from '../engine/geometry-codec';
import { solidFillKey } from '../engine/results';
import { cachedGeometry } from './cached-geometry';
import { ownerOf, resultSubpaths } from './path-effects';

/** The live Pathfinder, which also draws compound shapes. Importing this module registers it. */

/** The kinds of the effect in the order of its menu; `combines` tells those that make one shape of many. */
export const PATHFINDER_EFFECT_KINDS = [
  { kind: 'unite', label: 'Add', op: GeomOp.UNITE, combines: true },
  { kind: 'intersect', label: 'Intersect', op: GeomOp.INTERSECT, combines: true },
  { kind: 'exclude', label: 'Exclude', op: GeomOp.EXCLUDE, combines: true },
  { kind: 'minusFront', label: 'Subtract', op: GeomOp.MINUS_FRONT, combines: true },
  { kind: 'minusBack', label: 'Minus Back', op: GeomOp.MINUS_BACK, combines: true },
  { kind: 'divide', label: 'Divide', op: GeomOp.DIVIDE, combines: false },
  { kind: 'trim', label: 'Trim', op: GeomOp.TRIM, combines: false },
  { kind: 'merge', label: 'Merge', op: GeomOp.MERGE, combines: false },
  { kind: 'crop', label: 'Crop', op: GeomOp.CROP, combines: false },
  { kind: 'outline', label: 'Outline', op: GeomOp.OUTLINE, combines: false },
] as const satisfies { kind: string; label: string; op: GeomOpCode; combines: boolean }[];

type EffectKind = (typeof PATHFINDER_EFFECT_KINDS)[number]['kind'];

interface PathfinderEffect {
  kind: EffectKind;
}

registerVectorEffect<PathfinderEffect>('pathfinder', {
  label: 'Pathfinder',
  command: 'effect.pathfinder.unite',
  defaults: { kind: 'unite' },
  enums: { kind: PATHFINDER_EFFECT_KINDS.map(({ kind }) => kind) },
  noDialog: true,
  describe: ({ kind }) => `Pathfinder: ${entryOf(kind).label}`,
  apply: pathfinderPathEffect,
  combine: pathfinderGroupEffect,
});

function entryOf(kind: unknown): (typeof PATHFINDER_EFFECT_KINDS)[number] {
  return PATHFINDER_EFFECT_KINDS.find(entry => entry.kind === kind) ?? PATHFINDER_EFFECT_KINDS[0];
}

/** Combines the outlines of one path with each other. */
function pathfinderPathEffect(
  subpaths: PaintedSubpath[],
  { kind }: PathfinderEffect,
  { node, pending }: PathEffectContext,
): PaintedSubpath[] {
  const plain = subpaths.filter(({ anchors, paint }) => !paint && anchors.length > 1);
  if (plain.length < 2) return subpaths;
  const shapes = plain.map(subpath => ({ subpaths: [subpath], filled: true }));
  const combined = resultSubpaths(
    cachedGeometry(entryOf(kind).op, shapes, [], { pending, owner: ownerOf(node) }),
  );
  return combined ? [...combined, ...subpaths.filter(({ paint }) => paint)] : subpaths;
}

/** Combines all that a group shows. */
function pathfinderGroupEffect(
  items: StyledSubpaths[],
  { kind }: PathfinderEffect,
  { node }: { node: Node },
): StyledSubpaths[] | null {
  const { op, combines } = entryOf(kind);
  const operands = items.flatMap(areasOf);
  const colors = new Map<string, number>();
  const shapes = operands.map(({ style, subpaths, fillRule }): GeomShape => {
    const color = kind === 'merge' ? solidFillKey(style) : null;
    if (color && !colors.has(color)) colors.set(color, colors.size);
    return {
      subpaths,
      filled: !!style.fill,
      evenodd: fillRule === 'evenodd',
      string: !combines && !style.fill && subpaths.every(({ closed }) => !closed),
      key: color ? colors.get(color)! : -1,
    };
  });
  const overlapsItself = kind === 'unite' || kind === 'divide' || kind === 'outline';
  if (!shapes.length || (shapes.length === 1 && !(overlapsItself && shapes[0].subpaths.length > 1)))
    return items;
  const results = cachedGeometry(op, shapes, [], { owner: ownerOf(node) });
  if (!results) return results === null ? items : null;

  if (combines) {
    const [combined] = results;
    if (!combined?.subpaths.length) return [];
    const owner = operands[combined.owner] ?? operands.at(-1)!;
    return [{ ...owner, fillRule: 'nonzero', subpaths: combined.subpaths }];
  }
  const looks = operands.map(({ style }) => pieceStyle(kind, style));
  return results.flatMap(({ owner, subpaths }) => {
    const style = looks[owner];
    return style ? { style, fillRule: 'nonzero', subpaths, source: operands[owner].source } : [];
  });
}

/** The parts of an item that take part: its outlines, and what effects have given a fill of its own. */
function areasOf(item: StyledSubpaths): StyledSubpaths[] {
  const parts = groupSubpathsByPaint(item.style, item.subpaths) ?? [{ style: {}, subpaths: item.subpaths }];
  return parts.flatMap(part => {
    const style = { ...item.style, ...part.style };
    const isArea = !part.subpaths[0].paint || style.fill;
    const subpaths = part.subpaths.flatMap(({ anchors, closed }) =>
      anchors.length > 1 ? { anchors, closed } : [],
    );
    return isArea && subpaths.length ? { ...item, style, subpaths } : [];
  });
}

/** How the pieces of an item look, or null when they aren't shown. */
function pieceStyle(kind: EffectKind, style: Partial<StyleFields>): Partial<StyleFields> | null {
  const { fill = null, stroke = null, strokeWidth = 0 } = style;
  if (kind === 'divide') return style;
  if (kind !== 'outline') return fill && { ...style, stroke: null };
  const line = { fill: null, stroke: fill ?? stroke, strokeWidth: strokeWidth > 0 ? strokeWidth : 0.5 };
  return { ...style, ...line, dash: [], arrowStart: null, arrowEnd: null };
}
