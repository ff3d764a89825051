import { clamp } from '../../base/numbers';
import { newId } from '../../core/document/ids';
import type { Node, NodePatch, StyleFields, TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { MIXED } from '../../engines/paint/paint';
import { changesText, restyleText } from '../../engines/type/layout/restyle-text';
import { NODE_STYLE_KEYS, stylesInRange } from '../../engines/type/layout/styled-ranges';
import { applyStyleToSelection, commonStyleValue, eachOfTargets, paintTargets } from './apply-paint';
import { transparencyTargets } from './apply-transparency';
import { changeInStep } from './held-step';
import { changedLook, type Look, type LookChange, paintStyleHooks, sharedPaints } from './paint-style-hooks';
import { panelEdits } from './panel-edits';

/*
 * What panels do to objects that differ: each is changed from its own value, so that they go on differing. Every such
 * edit has a name and says by plain values what it does, by which recorded actions do it again on other objects.
 */

/** What each edit is told. A number is called `by` where it is added and `to` where it is set. */
export interface EachEdits {
  strokeWeight: { by: number };
  miterLimit: { by: number };
  /** In percent. */
  opacity: { by: number };
}

/** The edits by their names. Features add theirs here and to the interface. */
export const eachEdits: { [K in keyof EachEdits]?: (how: EachEdits[K]) => LookChange } = {
  strokeWeight: ({ by }) => ({
    strokeWidth: (width = 0, { stroke }) => (stroke ? clamp(width + by, 0, 1000) : width),
  }),
  miterLimit: ({ by }) => ({ miterLimit: (limit = 10) => clamp(limit + by, 1, 500) }),
  opacity: ({ by }) => ({ opacity: (opacity = 1) => clamp(opacity + by / 100, 0, 1) }),
};

/**
 * Changes what is selected, or the style of new artwork, from what it has. What all have in common they all get alike.
 * What an arrow key does for as long as it is held is one step.
 */
export function changeEach<K extends keyof EachEdits>(
  editor: Editor,
  name: K,
  how: EachEdits[K],
  label: string,
  coalesce: string | null = 'by' in how ? `step ${name}` : null,
): void {
  const change = eachEdits[name]!(how);
  const common = 'by' in how ? null : commonLook(editor, change);
  if (common) {
    const patch = changedLook(common, change);
    if (Object.keys(patch).length) applyStyleToSelection(editor, patch, label, coalesce);
    return;
  }
  panelEdits.made?.(editor, 'each', { [name]: how }, label);
  // Features change their own kinds of objects first, and all together are one step.
  const step = coalesce ?? newId('step');
  if (paintStyleHooks.changeEach?.(editor, change, label, step)) return;
  const targets = name === 'opacity' ? transparencyTargets(editor) : paintTargets(editor);
  const patches = new Map<string, NodePatch>();
  for (const node of targets) {
    patches.set(node.id, node.type === 'text' ? changedText(node, change) : changedLook(node, change));
    if (node.type !== 'text') continue;
    for (const text of sharedPaints.sharing?.(editor.doc, node) ?? [])
      if (!patches.has(text.id)) patches.set(text.id, changedText(text, lettersOf(change)));
  }
  if ([...patches.values()].some(patch => Object.keys(patch).length))
    changeInStep(editor.doc, label, step, () => editor.doc.updateAll(patches));
}

/** What all that is selected has of what is to be changed; null where that differs. */
function commonLook(editor: Editor, change: LookChange): Look | null {
  const values = Object.keys(change).map(key => [key, commonStyleValue(editor, key)]);
  return values.some(([, value]) => value === MIXED) ? null : Object.fromEntries(values);
}

/** What a change does to letters, which have paints, but neither arrowheads nor dashes. */
export function lettersOf(change: LookChange): LookChange {
  return Object.fromEntries(Object.entries(change).filter(([key]) => isOfLetters(key)));
}

const isOfLetters = (key: string): key is 'fill' | 'stroke' | 'strokeWidth' =>
  NODE_STYLE_KEYS.includes(key as 'fill');

/** Each stretch of a text may have paints of its own. */
function changedText(text: TextNode, change: LookChange): NodePatch {
  const patch = changedLook(text, change);
  if (!text.runs) return patch;
  const letters = restyleText(text, style => changedLook(style, lettersOf(change)));
  return changesText(text, letters) ? { ...patch, ...letters } : patch;
}

/** The values that the selection has, one for each object or stretch of text. */
export function eachValue<K extends keyof StyleFields>(editor: Editor, key: K): readonly StyleFields[K][] {
  const values =
    paintStyleHooks.eachValue?.(editor, key) ?? eachOfTargets(editor, key, node => ownValues(node, key));
  return values as readonly StyleFields[K][];
}

function ownValues(node: Node, key: keyof StyleFields): unknown[] {
  if (node.type !== 'text' || !node.runs || !isOfLetters(key)) return [node[key] ?? null];
  return stylesInRange(node, 0, node.text.length).map(style => style[key] ?? null);
}
