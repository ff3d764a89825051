import { deepEqual } from '../../base/equal';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { Node, NodePatch, StyleFields, TextNode } from '../../core/document/node';
import type { ColorFields, GradientPaint, Mixed, Paint, SolidPaint } from '../../core/document/paint-types';
import { paintedMembers } from '../../core/document/painted-members';
import type { ResolvedStyle, TextRun } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import { type LinkedColor, linkedColor } from '../../engines/paint/chosen-color';
import { DEFAULT_GRADIENT } from '../../engines/paint/gradient-edits';
import { MIXED } from '../../engines/paint/paint';
import { followColor } from '../../engines/paint/swatch-link';
import { swatchById } from '../../engines/paint/swatches';
import { dropRunKeys, normalizeRuns } from '../../engines/type/layout/restyle-text';
import { ownSizes } from '../../engines/type/layout/seen-sizes';
import { styleOverRange } from '../../engines/type/layout/styled-ranges';
import { heldPaint, showHeldPaint } from './held-paint';
import { changeInStep } from './held-step';
import {
  applyElsewhere,
  commonElsewhere,
  groupPaints,
  isOfLetters,
  type Look,
  lettersOf,
  paintedAlike,
  type StylePatch,
  sharedPaints,
} from './paint-style-hooks';
import { tellPanelEdit } from './panel-edits';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The last solid colors of fill and stroke, before they became a gradient or none. */
    lastSolid?: { fill?: LinkedColor; stroke?: LinkedColor };
    /** The gradient that was last applied or edited. */
    lastGradient?: GradientPaint;
  }
}

/** Stores the color of a fill or stroke, to restore it when the paint becomes solid again. */
export function rememberSolid(
  editor: Editor,
  which: 'fill' | 'stroke',
  paint: ColorFields | Paint | null,
): void {
  if (!paint || !('color' in paint)) return;
  editor.lastSolid = { ...editor.lastSolid, [which]: linkedColor(paint) };
}

/** Returns the last solid color of a fill or stroke, updated from its global swatch. */
function lastSolidPaint({ doc, lastSolid }: Editor, which: 'fill' | 'stroke'): SolidPaint {
  const paint: SolidPaint = { type: 'solid', ...(lastSolid?.[which] ?? { color: FIRST_COLORS[which] }) };
  if (!paint.swatchId) return paint;
  const swatch = swatchById(doc, paint.swatchId);
  return followColor(paint, swatch?.global ? swatch.paint : null);
}

/**
 * Returns the objects that the paint controls edit. A path inside a compound path is replaced by the compound
 * path. Groups with paints of their own, such as Paint Regions, are included in place of their contents.
 */
export function paintTargets(editor: Editor): Node[] {
  return [...new Set(targetLists(editor).flatMap(({ targets }) => targets))];
}

/** Some of the paint targets, with cached values that they have in common. */
interface PaintTargetList {
  readonly targets: readonly Node[];
  readonly common: Map<string, unknown>;
}

/** Returns the paint targets in several lists. Most lists, and their caches, survive a change. */
function targetLists(editor: Editor): readonly PaintTargetList[] {
  return editor.summarize(
    'paintTargets',
    'top',
    nodes => ({ targets: targetsAmong(editor.doc, nodes), common: new Map() }),
    lists => lists,
  );
}

function targetsAmong(doc: Document, nodes: readonly Node[]): Node[] {
  const targets = new Set<Node>();
  const collect = (node: Node): void => {
    if (groupPaints.values?.(doc, node, 'fill')) targets.add(node);
    else if (node.type === 'group' || node.type === 'layer') paintedMembers(doc, node).forEach(collect);
    else if (node.type === 'path' || node.type === 'compound' || node.type === 'text') targets.add(node);
  };
  for (const node of nodes) {
    const parent = node.type === 'path' && node.parent ? doc.get(node.parent) : undefined;
    collect(parent?.type === 'compound' ? parent : node);
  }
  return [...targets];
}

/** Returns the value of `read` that all paint targets have in common, or `MIXED`. Cached by `key`. */
function commonOfTargets(editor: Editor, key: string, read: (node: Node) => unknown): unknown {
  return editor.memo(`common:${key}`, () => {
    const values = targetLists(editor).flatMap(({ targets, common }) => {
      if (!targets.length) return [];
      if (!common.has(key)) common.set(key, commonValue(targets.map(read)));
      return [common.get(key)];
    });
    return commonValue(values);
  });
}

/** Returns the values of `read` for all paint targets. Cached by `key`. */
export function eachOfTargets<T>(
  editor: Editor,
  key: string,
  read: (node: Node) => readonly T[],
): readonly T[] {
  return editor.memo(`each:${key}`, () =>
    targetLists(editor).flatMap(({ targets, common }) => {
      if (!common.has(`each:${key}`)) common.set(`each:${key}`, targets.flatMap(read));
      return common.get(`each:${key}`) as T[];
    }),
  );
}

/** Returns the value that all have in common, or `MIXED`. Returns undefined for an empty list. */
export function commonValue(values: readonly unknown[]): unknown {
  const [first] = values;
  return values.every(value => value !== MIXED && deepEqual(value, first)) ? first : MIXED;
}

/**
 * Applies style values to the selection and to new artwork, in one undo step. Steps with the same `coalesce`
 * key in quick succession merge. Objects that already have the values aren't changed.
 */
export function applyStyleToSelection(
  editor: Editor,
  patch: StylePatch,
  label = 'Change Appearance',
  coalesce: string | null = null,
): void {
  tellPanelEdit(editor, 'style', patch, label, coalesce);
  // Features and the selected objects may both be changed. The shared key merges these changes.
  const holdsSeveral =
    editor.selection.size > 1 ||
    editor.selectedNodes().some(({ type, children }) => children || type === 'text');
  const step = coalesce ?? (holdsSeveral ? newId('step') : null);
  if (!applyElsewhere(editor, patch, label, step)) applyStyleToObjects(editor, patch, label, step);
}

/** Applies style values to the selected objects themselves, and to new artwork. */
export function applyStyleToObjects(
  editor: Editor,
  patch: StylePatch,
  label: string,
  step: string | null = null,
): void {
  const now = showHeldPaint(editor, patch, label, step, paintTargets(editor));
  const targets = now.filter(node => needsChange(node, patch));
  if (!targets.length) {
    editor.setStyle(patch as Partial<StyleFields>);
    return;
  }
  changeInStep(editor.doc, label, step, () => {
    editor.setStyle(patch as Partial<StyleFields>);
    for (const { id } of targets) {
      const node = editor.doc.get(id);
      if (node) applyStyleToNode(editor.doc, node, patch, editor.style);
    }
  });
}

/** Text runs, linked frames and parts of groups can differ from the node itself, so these are always updated. */
function needsChange(node: Node, patch: StylePatch): boolean {
  if (node.type === 'group') return true;
  if (node.type === 'text' && (node.runs || node.threadPrev || node.threadNext)) return true;
  const values = node as unknown as Record<string, unknown>;
  return Object.entries(patch).some(([key, value]) => !deepEqual(values[key] ?? null, value ?? null));
}

/**
 * Applies style values to a node, or to all contents of a group or layer. Linked text frames share their
 * paints, so all of them are updated. Must run inside a transaction. For `current`, see `groupPaints`.
 */
export function applyStyleToNode(doc: Document, node: Node, patch: StylePatch, current?: Look): void {
  const restyled = groupPaints.restyled?.(doc, node, () => patch, current);
  if (restyled) doc.update(node.id, restyled);
  else if (node.type === 'group' || node.type === 'layer') {
    for (const id of node.children) {
      const child = doc.get(id);
      if (child) applyStyleToNode(doc, child, patch, current);
    }
  } else if (node.type === 'text') {
    doc.update(node.id, textPatch(node, patch));
    const ofLetters = lettersOf(patch);
    if (!Object.keys(ofLetters).length) return;
    for (const frame of sharedPaints.sharing?.(doc, node) ?? [])
      doc.update(frame.id, textPatch(frame, ofLetters));
  } else if (node.type !== 'image') {
    const { char: _onlyForText, ...style } = patch;
    doc.update(node.id, style);
  }
}

/** Returns the patch for a text. Values set on the whole text replace those of its runs. */
function textPatch(node: TextNode, patch: StylePatch): NodePatch {
  const { char, ...style } = patch;
  const result: NodePatch = { ...style };
  if (char) result.char = { ...node.char, ...ownSizes(node, char) };
  if (node.runs) {
    const keys = [...Object.keys(patch), ...Object.keys(char ?? {})] as (keyof ResolvedStyle)[];
    result.runs = dropRunKeys({ ...node, ...result } as TextNode, keys);
  }
  return result;
}

/**
 * Returns true if the paint controls apply to the selection, or if nothing is selected. Symbols and images,
 * for example, have no fill.
 */
export function takesPaint(editor: Editor): boolean {
  return (
    !editor.selection.size ||
    targetLists(editor).some(({ targets }) => targets.length) ||
    isPaintedElsewhere(editor, 'fill')
  );
}

/**
 * Returns true if the paint controls show something other than the paints of the selected objects, for
 * example an additional fill, edited characters or a part of a symbol.
 */
const isPaintedElsewhere = (editor: Editor, key: 'fill' | 'stroke'): boolean =>
  commonElsewhere(editor, key) !== undefined;

/**
 * Returns the style value that the selection has in common, or `MIXED`. Without a selection, returns the
 * value for new artwork.
 */
export function commonStyleValue<K extends keyof StyleFields>(
  editor: Editor,
  key: K,
): StyleFields[K] | Mixed | null;
export function commonStyleValue(editor: Editor, key: string): unknown;
export function commonStyleValue(editor: Editor, key: string): unknown {
  const answer = commonElsewhere(editor, key);
  if (answer !== undefined) return answer;
  const held = heldPaint(editor, key);
  if (held) return held;
  // Not cached: the current style can change without the selection or the document.
  if (!targetLists(editor).some(({ targets }) => targets.length))
    return (editor.style as unknown as Record<string, unknown>)[key] ?? null;
  return commonOfTargets(editor, key, node => shownValue(editor.doc, node, key));
}

/** Returns a style value of a node. That of a text or a group is what its letters or parts have in common. */
function shownValue(doc: Document, node: Node, key: string): unknown {
  const values = groupPaints.values?.(doc, node, key);
  if (values) return commonValue(values) ?? null;
  const hasLetters = node.type === 'text' && (node.runs || node.threadPrev || node.threadNext);
  const style =
    hasLetters && isOfLetters(key) ? styleOverRange(node, 0, Math.max(1, node.text.length)) : node;
  return (style as unknown as Record<string, unknown>)[key] ?? null;
}

/** Swaps fill and stroke of the selection, including those of single characters. */
export function swapFillStroke(editor: Editor): void {
  if (swapElsewhere(editor)) return;
  const { doc } = editor;
  const targets = paintTargets(editor);
  const style = swappedPaints(doc, targets[0] ?? editor.style);
  if (!targets.length) {
    editor.setStyle(style);
    return;
  }
  doc.transact('Swap Fill and Stroke', () => {
    for (const node of new Set(targets.flatMap(target => paintedAlike(doc, target)))) {
      const swapped = swappedPaints(doc, node);
      const ofParts = groupPaints.restyled?.(doc, node, () => swapped, editor.style);
      doc.update(node.id, ofParts ?? withSwappedRuns(node, swapped));
    }
    editor.setStyle(style);
  });
}

/**
 * Swaps the paints that the controls show if they don't belong to the selected objects themselves. Returns
 * true if it did.
 */
function swapElsewhere(editor: Editor): boolean {
  const isElsewhere = isPaintedElsewhere(editor, 'fill') || isPaintedElsewhere(editor, 'stroke');
  const [fill, stroke] = [commonStyleValue(editor, 'fill'), commonStyleValue(editor, 'stroke')];
  if (!isElsewhere || fill === MIXED || stroke === MIXED) return false;
  applyStyleToSelection(editor, { fill: stroke, stroke: fill }, 'Swap Fill and Stroke');
  return true;
}

type Paints = Pick<StyleFields, 'fill' | 'stroke'>;

/** Returns nothing for groups whose parts have different fills or strokes. */
function swappedPaints(doc: Document, node: Node | StyleFields): Partial<Paints> {
  const paintOf = (key: keyof Paints) => {
    const values = 'id' in node && groupPaints.values?.(doc, node, key);
    return ((values ? commonValue(values) : node[key]) ?? null) as Paint | Mixed | null;
  };
  const [fill, stroke] = [paintOf('fill'), paintOf('stroke')];
  return fill === MIXED || stroke === MIXED ? {} : { fill: stroke, stroke: fill };
}

function withSwappedRuns(node: Node, swapped: Partial<Paints>): NodePatch {
  if (node.type !== 'text' || !node.runs) return swapped;
  const runs = node.runs.map((run): TextRun => {
    const { fill, stroke, ...rest } = run;
    return {
      ...rest,
      ...(stroke !== undefined && { fill: stroke }),
      ...(fill !== undefined && { stroke: fill }),
    };
  });
  return { ...swapped, runs: normalizeRuns(runs, { ...node, ...swapped }) };
}

/** Applies a white fill and a black stroke of 1 pt. */
export function defaultFillStroke(editor: Editor): void {
  applyStyleToSelection(
    editor,
    {
      fill: { type: 'solid', color: '#ffffff' },
      stroke: { type: 'solid', color: '#000000' },
      strokeWidth: 1,
      dash: [],
      opacity: 1,
      blendMode: 'normal',
    },
    'Default Fill and Stroke',
  );
}

/** The default colors when there is no previous one. */
export const FIRST_COLORS = { fill: '#ffffff', stroke: '#000000' } as const;

/** Turns the focused paint into a color, a gradient or none. Restores the last color or gradient. */
export function setPaintKind(editor: Editor, kind: 'color' | 'gradient' | 'none'): void {
  const which = editor.focusPaint;
  const current = commonStyleValue(editor, which);
  const paint = current === MIXED ? null : current;
  const chosen = paintOfKind(editor, kind, paint);
  rememberSolid(editor, which, paint);
  applyStyleToSelection(editor, { [which]: chosen });
}

function paintOfKind(
  editor: Editor,
  kind: 'color' | 'gradient' | 'none',
  current: Paint | null,
): Paint | null {
  if (kind === 'none') return null;
  if (kind === 'gradient') {
    if (current?.type === 'linear' || current?.type === 'radial') return current;
    return editor.lastGradient ?? DEFAULT_GRADIENT;
  }
  if (current?.type === 'solid') return current;
  return lastSolidPaint(editor, editor.focusPaint);
}
