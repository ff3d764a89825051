import { isEqual } from '../../base/equal';
import { canCarryAppearance, effectiveAppearance, isPathOrCompound } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { BlendMode, Effect, Node } from '../../core/document/node';
import type { Mixed, Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { MIXED } from '../../engines/paint/paint';

/** What objects have in common: `MIXED` where they differ, absent where none of them says anything. */
export interface CommonLook {
  /** Whether something else is meant than the node itself: a path in a compound path is painted with all of that. */
  isPart?: boolean | Mixed;
  effects?: readonly Effect[] | Mixed;
  opacity?: number | Mixed;
  blendMode?: BlendMode | Mixed;
  /** The id of the graphic style that they were given. */
  graphicStyle?: string | Mixed | null;
  /** The types of the items in their stacks, from bottom to top; those of their own fill and stroke with a star. */
  layout?: string | Mixed;
  fill?: Paint | Mixed | null;
  stroke?: Paint | Mixed | null;
  strokeWidth?: number | Mixed | null;
}

/** Of the selected objects, which `ids` names. */
export function commonLook(editor: Editor, ids: readonly string[]): CommonLook {
  return summarize(editor, 'look', ids, nodes => lookOf(editor.doc, nodes), joinLooks);
}

/** What a question about single objects answers for all of them; undefined is no answer. */
export function commonAnswer(
  editor: Editor,
  key: string,
  ids: readonly string[],
  read: (node: Node) => unknown,
): unknown {
  const join = (answers: readonly unknown[]) => answers.reduce(common<unknown>, undefined);
  return summarize(editor, key, ids, nodes => join(nodes.map(read)), join);
}

const NO_EFFECTS: readonly Effect[] = [];

/** There may be tens of thousands of objects: they are gone through once for all that a panel shows of them. */
function lookOf(doc: Document, nodes: readonly Node[]): CommonLook {
  const look: CommonLook = {};
  let container: Node | undefined;
  for (const node of nodes) {
    const { parent, effects, opacity = 1, blendMode = 'normal', graphicStyle = null } = node;
    // Most stand in the same container as the one before.
    if (parent !== container?.id) container = doc.get(parent ?? '');
    look.isPart = common(look.isPart, node.type === 'layer' || container?.type === 'compound');
    look.effects = common(look.effects, effects?.length ? effects : NO_EFFECTS);
    look.opacity = common(look.opacity, opacity);
    look.blendMode = common(look.blendMode, blendMode);
    look.graphicStyle = common(look.graphicStyle, graphicStyle);
    if (!canCarryAppearance(node)) continue;
    const { fill = null, stroke = null, strokeWidth = null } = node;
    look.layout = common(look.layout, stackLayout(node));
    look.fill = common(look.fill, fill);
    look.stroke = common(look.stroke, stroke);
    look.strokeWidth = common(look.strokeWidth, strokeWidth);
  }
  return look;
}

function joinLooks(looks: readonly CommonLook[]): CommonLook {
  const joined: Record<string, unknown> = {};
  for (const look of looks)
    for (const [key, value] of Object.entries(look)) joined[key] = common(joined[key], value);
  return joined;
}

/** What the values so far and a further one have in common. */
function common<T>(before: T | Mixed | undefined, value: T | Mixed | undefined): T | Mixed | undefined {
  if (value === before || value === undefined || before === MIXED) return before;
  return before === undefined || (value !== MIXED && isEqual(value, before)) ? value : MIXED;
}

function stackLayout(node: Node): string {
  if (!node.appearance) return isPathOrCompound(node) ? 'fill*,stroke*' : 'contents';
  return effectiveAppearance(node)
    .map(({ type, base }) => (base ? `${type}*` : type))
    .join();
}

/** After an edit only the part of a large selection that it touched is gone through again. */
function summarize<T>(
  editor: Editor,
  key: string,
  ids: readonly string[],
  measure: (nodes: readonly Node[]) => T,
  join: (parts: readonly T[]) => T,
): T {
  if (ids === editor.topSelection()) return editor.summarize(`appearance:${key}`, 'top', measure, join);
  // A single layer may be meant without being selected.
  return editor.memo(`appearance:${key}:${ids.length === 1 ? ids[0] : 'all'}`, () =>
    measure(ids.flatMap(each => editor.doc.get(each) ?? [])),
  );
}
