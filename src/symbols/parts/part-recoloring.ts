/*
 * Picks parts of an instance and recolours them. `pickPart` leaves the instance selected with its
 * parts in `editor.symbolParts`; `recolorParts` later resolves these through `activeSymbolParts`
 * and writes the patch as overrides on the instance, so the symbol's own nodes stay as they are.
 */
import type { Node, StyleFields } from '../../core/document/node';
import { isInstance, RECOLOR_KEYS } from '../../core/document/symbol-records';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { hitTestNode } from '../../editing/gestures/hit-test';
import type { Tool } from '../../editing/gestures/tool';
import { changeInStep } from '../../editing/operations/held-step';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';
import { getSymbol } from '../model/symbol-store';
import { activeSymbolParts, hitTestInstance, setPartOverrides } from './instance-parts';

/**
 * Changes paints and strokes of the selected parts. Returns false if there are none or the patch doesn't
 * apply to them.
 */
export function recolorParts(
  editor: Editor,
  patch: StylePatch,
  label: string,
  coalesce?: string | null,
): boolean {
  const active = activeSymbolParts(editor);
  if (!active || !RECOLOR_KEYS.some(key => key in patch)) return false;
  const { doc } = editor;
  // `setPartOverrides` needs a transaction, so it runs in the callback of the step.
  changeInStep(doc, label || 'Recolor Symbol Part', coalesce ?? null, () => {
    editor.setStyle(patch as Partial<StyleFields>);
    setPartOverrides(doc, active.inst, active.parts, patch);
  });
  return true;
}

/** Selects the pressed part of a dynamic instance. With Shift, adds or removes it. */
export function pickPart(tool: Tool, node: Node, event: ToolEvent): boolean {
  const { editor } = tool;
  const definition = editor && isInstance(node) ? getSymbol(editor.doc, node.symbol) : null;
  // False tells the caller that the press was not used; the selection and earlier picks are still
  // unchanged at this point.
  if (!editor || !isInstance(node) || definition?.symbolDef.kind !== 'dynamic') return false;
  const outline = editor.viewOptions.mode === 'outline';
  const hit = hitTestInstance(
    editor.doc,
    node,
    event.x,
    event.y,
    hitTolerance(editor, 3),
    (doc, each, ...at) => hitTestNode(doc, each, ...at, { outline }),
  );
  // A generated node may have no master id, and without one there is nothing to key an override
  // by.
  if (!hit?.masterId) return false;
  const { symbolParts, selection } = editor;
  const before = symbolParts?.instance === node.id && selection.has(node.id) ? symbolParts.parts : [];
  const parts = new Set(event.shift ? before : []);
  // Shift-pressing the only picked part leaves an empty set, which `activeSymbolParts` treats as
  // no pick although the instance stays selected.
  if (!parts.delete(hit.masterId)) parts.add(hit.masterId);
  editor.select([node.id]);
  editor.symbolParts = { instance: node.id, parts };
  editor.emit('selection');
  editor.emit('overlay');
  return true;
}
