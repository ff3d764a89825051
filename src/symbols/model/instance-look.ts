import { mapAppearancePaints } from '../../core/document/appearance';
import type { Node, StyleFields } from '../../core/document/node';
import { STYLE_KEYS } from '../../core/document/node-defaults';
import type {
  PartOverride,
  SymbolDefinition,
  SymbolInstance,
  Tint,
} from '../../core/document/symbol-records';
import { tintPaint } from './tint';

/** The changes that an instance applies to its symbol's parts. */
export interface InstanceLook {
  overrides: SymbolInstance['overrides'] | null;
  style: Partial<StyleFields> | null;
  tint: Tint | null;
}

export function instanceLook(
  { overrides, style, tint }: SymbolInstance,
  { symbolDef }: SymbolDefinition,
): InstanceLook | null {
  if (!overrides && !style && !tint) return null;
  const keys = STYLE_KEYS.filter(key => style && key in style);
  const look: InstanceLook = {
    overrides: symbolDef.kind === 'static' || !overrides ? null : overrides,
    style: keys.length ? Object.fromEntries(keys.map(key => [key, style![key]])) : null,
    tint: tint?.color && tint.amount > 0 ? tint : null,
  };
  return look.overrides || look.style || look.tint ? look : null;
}

/** Returns the changes of an instance to one part. */
export function overrideOf(
  { overrides }: Pick<SymbolInstance | InstanceLook, 'overrides'>,
  id: string,
): PartOverride | undefined {
  return overrides && Object.hasOwn(overrides, id) ? overrides[id] : undefined;
}

/** Returns a part with the changes of an instance, or the same record if there are none. */
export function applyInstanceOverrides(node: Node, look: InstanceLook): Node {
  const { style, tint } = look;
  const own = overrideOf(look, node.id);
  if (node.type === 'image') return own?.opacity === undefined ? node : { ...node, opacity: own.opacity };
  if (node.type !== 'path' && node.type !== 'compound' && node.type !== 'text') return node;
  if (!own && !style && !tint) return node;
  const changed = { ...node, ...style, ...own };
  return tint ? tinted(changed, tint) : changed;
}

/** Applies a tint to a node, its characters and the items of its appearance. */
function tinted(node: Node, tint: Tint): Node {
  const appearance = mapAppearancePaints(node, paint => tintPaint(paint, tint));
  const result = {
    ...node,
    fill: tintPaint(node.fill, tint),
    stroke: tintPaint(node.stroke, tint),
    ...(appearance && { appearance }),
  } as Node;
  if (result.type !== 'text' || !result.runs) return result;
  const runs = result.runs.map(run => ({
    ...run,
    ...(run.fill && { fill: tintPaint(run.fill, tint) }),
    ...(run.stroke && { stroke: tintPaint(run.stroke, tint) }),
  }));
  return { ...result, runs };
}
