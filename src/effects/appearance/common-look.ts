import { deepEqual } from '../../base/equal';
import { canCarryAppearance, effectiveAppearance, isPathOrCompound } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { BlendMode, Effect, Node } from '../../core/document/node';
import type { Mixed, Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { MIXED } from '../../engines/paint/paint';

/**
 * The common appearance of several objects. `MIXED` for different values, and undefined if no object has one.
 */
export interface CommonLook {
  /** Whether a node is part of a compound path, which is painted as a whole. */
  isPart?: boolean | Mixed;
  effects?: readonly Effect[] | Mixed;
  opacity?: number | Mixed;
  blendMode?: BlendMode | Mixed;
  /** The id of the assigned graphic style. */
  graphicStyle?: string | Mixed | null;
  /**
   * The types of the stack's items from bottom to top. The node's own fill and stroke are marked with a star.
   */
  layout?: string | Mixed;
  fill?: Paint | Mixed | null;
  stroke?: Paint | Mixed | null;
  strokeWidth?: number | Mixed | null;
}

/** Returns the common appearance of the selected objects, whose ids must be passed. */
export function commonLook(editor: Editor, ids: readonly string[]): CommonLook {
  return summarize(editor, 'look', ids, nodes => lookOf(editor.doc, nodes), joinLooks);
}

/** Returns the common result of a function for all objects. Objects with the result undefined are ignored. */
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

/** Collects all values in one pass, since tens of thousands of objects can be selected. */
function lookOf(doc: Document, nodes: readonly Node[]): CommonLook {
  const look: CommonLook = {};
  let container: Node | undefined;
  for (const node of nodes) {
    const { parent, effects, opacity = 1, blendMode = 'normal', graphicStyle = null } = node;
    // Most objects have the same parent as the previous one.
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

/** Combines two values into a common one. */
function common<T>(before: T | Mixed | undefined, value: T | Mixed | undefined): T | Mixed | undefined {
  if (value === before || value === undefined || before === MIXED) return before;
  return before === undefined || (value !== MIXED && deepEqual(value, before)) ? value : MIXED;
}

function stackLayout(node: Node): string {
  if (!node.appearance) return isPathOrCompound(node) ? 'fill*,stroke*' : 'contents';
  return effectiveAppearance(node)
    .map(({ type, base }) => (base ? `${type}*` : type))
    .join();
}

/** Caches results. After an edit, only the affected part of a large selection is measured again. */
function summarize<T>(
  editor: Editor,
  key: string,
  ids: readonly string[],
  measure: (nodes: readonly Node[]) => T,
  join: (parts: readonly T[]) => T,
): T {
  if (ids === editor.topSelection()) return editor.summarize(`appearance:${key}`, 'top', measure, join);
  // A layer can be targeted without being selected.
  return editor.memo(`appearance:${key}:${ids.length === 1 ? ids[0] : 'all'}`, () =>
    measure(ids.flatMap(each => editor.doc.get(each) ?? [])),
  );
}
