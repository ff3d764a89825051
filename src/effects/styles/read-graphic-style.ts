/*
 * Reads the look of an object as style fields, and merges several sets of such fields into one. A
 * leaf is read from its own record. A group has no paints of its own here, so they come from the
 * first suitable leaf found depth first, while opacity, blend mode and effects come from the group
 * itself.
 */
import { isPathOrCompound } from '../../core/document/appearance';
import { createPath, styleOf } from '../../core/document/create-node';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { STYLE_KEYS } from '../../core/document/node-defaults';
import { groupPaints } from '../../editing/operations/paint-style-hooks';
import { fittingStyle } from '../../engines/paint/fitting-paint';
import { modeEffects } from '../../geometry/commands/compound-shape';
import type { GraphicStyleFields } from './graphic-styles';

/**
 * Returns the appearance of an object as a style. For a group, combines that of its first object with its
 * own.
 */
export function graphicStyleOf(doc: DocumentView, node: Node): GraphicStyleFields {
  if (node.type !== 'group') return styleOfLeaf(node);
  const leaf = firstLeaf(doc, node);
  // The leaf is spread first so that the group's own values replace its opacity, blend mode and
  // effects. A group without a suitable leaf gets these three fields alone. Effects that
  // modeEffects lists for the group are left out.
  const style: GraphicStyleFields = {
    ...(leaf && styleOfLeaf(leaf)),
    opacity: node.opacity ?? 1,
    blendMode: node.blendMode ?? 'normal',
    effects: (node.effects ?? []).filter(effect => !modeEffects(node).includes(effect)),
  };
  if (node.appearance?.length) style.groupAppearance = node.appearance;
  return style;
}

/** Merges several styles. Later paints replace earlier ones, while effects and transparency are combined. */
export function mergeGraphicStyles([
  first = {},
  ...others
]: readonly GraphicStyleFields[]): GraphicStyleFields {
  const merged: GraphicStyleFields = { ...first };
  for (const { fill, stroke, effects = [], opacity = 1, blendMode = 'normal', ...rest } of others) {
    // Object.assign also copies undefined values, which would erase what earlier styles have set.
    const said = Object.entries(rest).filter(([, value]) => value !== undefined);
    // A paint that is null or missing keeps the earlier one, so a later style can't remove a fill.
    Object.assign(merged, Object.fromEntries(said), fill && { fill }, stroke && { stroke });
    merged.effects = [...(merged.effects ?? []), ...effects];
    // Opacities multiply: 0.5 over 0.8 gives 0.4.
    merged.opacity = (merged.opacity ?? 1) * opacity;
    if (blendMode !== 'normal') merged.blendMode = blendMode;
  }
  // Written as a negation so that a missing width, which becomes NaN, is replaced like 0 is.
  if (merged.stroke && !(Number(merged.strokeWidth) > 0)) merged.strokeWidth = 1;
  return merged;
}

function styleOfLeaf(node: Node): GraphicStyleFields {
  const { dashAlign, brush, widthProfile } = node;
  return {
    ...fittingStyle(styleOf(node)),
    ...(dashAlign && { dashAlign }),
    ...(brush && { brush }),
    ...(widthProfile && { widthProfile }),
  };
}

function firstLeaf(doc: DocumentView, group: Node): Node | undefined {
  // Where the hook has fills for the group, they take the place of its children.
  if (groupPaints.values?.(doc, group, 'fill')) return firstPart(doc, group);
  for (const child of childRecords(doc, group)) {
    const leaf = child.type === 'group' ? firstLeaf(doc, child) : child;
    if (leaf?.type === 'text' || isPathOrCompound(leaf)) return leaf;
  }
  return undefined;
}

/** Returns a path with the look of the first parts of a group, such as its first region. */
function firstPart(doc: DocumentView, group: Node): Node {
  // Takes the first value for each style key. The path has no anchors, since just its style is
  // read.
  const look = STYLE_KEYS.map(key => [key, groupPaints.values!(doc, group, key)![0]]);
  return createPath([], false, Object.fromEntries(look));
}
