import { clamp } from '../../base/numbers';
import { newId } from '../../core/document/ids';
import type { Node, NodePatch, StyleFields, TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { MIXED } from '../../engines/paint/paint';
import { changesText, restyleText } from '../../engines/type/layout/restyle-text';
import { stylesInRange } from '../../engines/type/layout/styled-ranges';
import { applyStyleToSelection, commonStyleValue, eachOfTargets, paintTargets } from './apply-paint';
import { transparencyTargets } from './apply-transparency';
import { changeInStep } from './held-step';
import {
  askInnermostFirst,
  changedLook,
  groupPaints,
  isOfLetters,
  type Look,
  type LookChange,
  lettersOf,
  sharedPaints,
} from './paint-style-hooks';
import { tellPanelEdit } from './panel-edits';

/*
 * Relative edits of panels, for objects with different values: each object is changed based on its own value.
 * Every edit has a name and plain parameters, so that actions can record and replay it.
 */

/** The parameters of each edit. `by` is added to a number, `to` replaces it. */
export interface EachEdits {
  strokeWeight: { by: number };
  miterLimit: { by: number };
  /** In percent. */
  opacity: { by: number };
}

/** The edits by name. Features add theirs here and to `EachEdits`. */
export const eachEdits: { [K in keyof EachEdits]?: (how: EachEdits[K]) => LookChange } = {
  strokeWeight: ({ by }) => ({ strokeWidth: (width = 0) => clamp(width + by, 0, 1000) }),
  miterLimit: ({ by }) => ({ miterLimit: (limit = 10) => clamp(limit + by, 1, 500) }),
  opacity: ({ by }) => ({ opacity: (opacity = 1) => clamp(opacity + by / 100, 0, 1) }),
};

/**
 * Applies an edit to each selected object, or to the style of new artwork. Merges the steps of a held arrow
 * key. If all objects have the same values, applies a normal style change instead.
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
  tellPanelEdit(editor, 'each', { [name]: how }, label);
  // Features and the code below may both change objects. The shared key merges their changes.
  const step = coalesce ?? newId('step');
  const isDone = askInnermostFirst(hook =>
    hook.changeEach
      ? hook.changeEach(editor, change, label, step)
      : Object.keys(change).some(key => hook.commonStyle(editor, key) !== undefined),
  );
  if (isDone) return;
  const { doc } = editor;
  const targets = name === 'opacity' ? transparencyTargets(editor) : paintTargets(editor);
  const patches = new Map<string, NodePatch>();
  const patchOf = (node: Node): NodePatch => {
    if (node.type === 'text') return changedText(node, change);
    const changed = (look: Look) => changedLook(look, change);
    // The opacity of a group is its own.
    const ofParts = name === 'opacity' ? null : groupPaints.restyled?.(doc, node, changed, editor.style);
    return ofParts ?? changed(node);
  };
  for (const node of targets) {
    patches.set(node.id, patchOf(node));
    if (node.type !== 'text') continue;
    for (const text of sharedPaints.sharing?.(doc, node) ?? [])
      if (!patches.has(text.id)) patches.set(text.id, changedText(text, lettersOf(change)));
  }
  if ([...patches.values()].some(patch => Object.keys(patch).length))
    changeInStep(doc, label, step, () => doc.updateAll(patches));
}

/** Returns the current values of the fields to change, or null if they differ within the selection. */
function commonLook(editor: Editor, change: LookChange): Look | null {
  const values = Object.keys(change).map(key => [key, commonStyleValue(editor, key)]);
  return values.some(([, value]) => value === MIXED) ? null : Object.fromEntries(values);
}

/** Returns the patch for a text, whose runs can have their own paints. */
function changedText(text: TextNode, change: LookChange): NodePatch {
  const patch = changedLook(text, change);
  if (!text.runs) return patch;
  const letters = restyleText(text, style => changedLook(style, lettersOf(change)));
  return changesText(text, letters) ? { ...patch, ...letters } : patch;
}

/** Returns the values of a field in the selection: one per object or text run. */
export function eachValue<K extends keyof StyleFields>(editor: Editor, key: K): readonly StyleFields[K][] {
  const values =
    askInnermostFirst(hook => hook.eachValue?.(editor, key)) ??
    eachOfTargets(editor, key, node => groupPaints.values?.(editor.doc, node, key) ?? ownValues(node, key));
  return values as readonly StyleFields[K][];
}

function ownValues(node: Node, key: keyof StyleFields): unknown[] {
  if (node.type !== 'text' || !node.runs || !isOfLetters(key)) return [node[key] ?? null];
  return stylesInRange(node, 0, node.text.length).map(style => style[key] ?? null);
}
