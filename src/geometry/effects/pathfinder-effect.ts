/*
 * Combines overlapping outlines through the geometry engine, either within one path or across the
 * items of a group. For a group, items are first split into operands by paint, then turned into
 * engine shapes, and each result is given a style through the index of its operand. Both ways fall
 * back to their input when there is too little to combine, but only the group version reports a
 * missing result as null.
 */
import type { Node, StyleFields } from '../../core/document/node';
import type { PaintedSubpath, StyledSubpaths } from '../../core/document/styled-outlines';
import type { PathEffectContext } from '../../core/live/path-effect-registry';
import { groupSubpathsByPaint } from '../../core/live/path-effects';
import { fillRuleOf } from '../../core/render/node-path';
import {
  isCombining,
  lookOwner,
  PATHFINDER_OPS,
  type PathfinderKind,
  pathfinderShapes,
  seenOperand,
} from '../../engines/geometry/pathfinder-operations';
import { geometryForEffect } from './cached-geometry';
import { ownerOf, resultSubpaths } from './path-effects';
import { styleInPlace } from './style-in-place';

/** Combines the outlines of one path. */
export function pathfinderPathEffect(
  subpaths: PaintedSubpath[],
  kind: PathfinderKind,
  { node, pending }: PathEffectContext,
): PaintedSubpath[] {
  const plain = subpaths.filter(({ anchors, paint }) => !paint && anchors.length > 1);
  // With fewer than two unpainted outlines there is nothing to combine, and outlines that carry
  // their own paint don't count.
  if (plain.length < 2) return subpaths;
  // Treat the outlines as one shape with its fill rule, so that letters keep their holes.
  const shapes =
    kind === 'unite'
      ? [{ subpaths: plain, filled: true, evenodd: fillRuleOf(node) === 'evenodd' }]
      : plain.map(subpath => ({ subpaths: [subpath], filled: true }));
  const combined = resultSubpaths(
    geometryForEffect(PATHFINDER_OPS[kind], shapes, [], { pending, owner: ownerOf(node) }),
  );
  // An empty result still counts as a result: the unpainted outlines then disappear and only the
  // painted ones remain. Without any result, the input is kept.
  return combined ? [...combined, ...subpaths.filter(({ paint }) => paint)] : subpaths;
}

/** Combines the artwork of a group. */
export function pathfinderGroupEffect(
  items: StyledSubpaths[],
  kind: PathfinderKind,
  group: Node,
): StyledSubpaths[] | null {
  const operands = items.flatMap(areasOf);
  const shapes = pathfinderShapes(
    kind,
    operands.map(({ style, subpaths, fillRule, member }) => ({
      style,
      member,
      shape: { subpaths, filled: !!style.fill, evenodd: fillRule === 'evenodd' },
    })),
  );
  // These kinds can change even a single shape if it has several outlines. One shape with two
  // outlines goes to the engine for `unite`, but is returned as it is for `trim`.
  const overlapsItself = kind === 'unite' || kind === 'divide' || kind === 'outline';
  if (!shapes.length || (shapes.length === 1 && !(overlapsItself && shapes[0].subpaths.length > 1)))
    return items;
  const results = geometryForEffect(PATHFINDER_OPS[kind], shapes, [], { owner: ownerOf(group) });
  if (!results) return null;

  // Combining kinds use only the first result. If it is empty, the group draws nothing, which
  // differs from the null for a missing result.
  if (isCombining(kind)) {
    const [combined] = results;
    if (!combined?.subpaths.length) return [];
    const owner = lookOwner(operands, combined.owner, ({ style }) => style.fill || style.stroke);
    return [{ ...owner, fillRule: 'nonzero', subpaths: combined.subpaths, source: group.id }];
  }
  // Gradients are fixed to the bounds of the whole operand before it is cut. `looks` must stay
  // parallel to `operands`, since results index both.
  const looks = operands.map(operand => pieceStyle(kind, styleInPlace(operand)));
  return results.flatMap(result => {
    const { owner, subpaths } = result;
    const style = looks[kind === 'divide' ? seenOperand(result, i => looks[i]?.fill) : owner];
    return style ? { style, fillRule: 'nonzero', subpaths, source: operands[owner].source } : [];
  });
}

/** Returns the areas of an item: its outlines, and those that effects have filled separately. */
function areasOf(item: StyledSubpaths): StyledSubpaths[] {
  const parts = groupSubpathsByPaint(item.style, item.subpaths) ?? [{ style: {}, subpaths: item.subpaths }];
  return parts.flatMap(part => {
    const style = { ...item.style, ...part.style };
    // Outlines with their own paint count as an area only if that paint leaves a fill. Unpainted
    // ones count even without a fill.
    const isArea = !part.subpaths[0].paint || style.fill;
    const subpaths = part.subpaths.flatMap(({ anchors, closed }) =>
      anchors.length > 1 ? { anchors, closed } : [],
    );
    return isArea && subpaths.length ? { ...item, style, subpaths } : [];
  });
}

/** Returns the style for the pieces of an item, or null if they are hidden. */
function pieceStyle(kind: PathfinderKind, style: Partial<StyleFields>): Partial<StyleFields> | null {
  const { fill = null, stroke = null, strokeWidth = 0 } = style;
  if (kind === 'divide') return style;
  if (kind !== 'outline') return fill && { ...style, stroke: null };
  // The fill's paint becomes the line's, and the stroke's is used only without a fill. A filled
  // item with a stroke width of 0 gets a line of 0.5.
  const line = { fill: null, stroke: fill ?? stroke, strokeWidth: strokeWidth > 0 ? strokeWidth : 0.5 };
  return { ...style, ...line, dash: [], arrowStart: null, arrowEnd: null };
}
