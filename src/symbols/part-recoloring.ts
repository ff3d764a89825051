/*
 * Hooks picking and recolouring of symbol parts into the app's tools and paint controls. A press
 * on a dynamic instance goes to `pickPart`, which stores master ids in `editor.symbolParts`. The
 * style hooks read that state back through `activeSymbolParts` and `commonPartValue`, and hand
 * over to the hook installed before them when no part is picked. Switching to a tool outside
 * `PART_TOOLS` clears the state in the app's editors.
 */
import { wrap } from '../base/plug';
import type { Node, StyleFields } from '../core/document/node';
import { hitTolerance } from '../core/editor/measures';
import type { ToolEvent } from '../core/editor/tool-event';
import type { App } from '../shell/app/app';
import { hitTestNode } from '../tools/base/hit-test';
import type { Tool } from '../tools/base/tool';
import { changeInStep } from '../tools/operations/held-step';
import { paintStyleHooks } from '../tools/operations/paint-style-hooks';
import { instancePartHook } from '../tools/selection/direct-selection-hooks';
import {
  activeSymbolParts,
  clearSymbolParts,
  commonPartValue,
  hitTestInstance,
  setPartOverrides,
} from './instance-parts';
import { isInstance, RECOLOR_KEYS } from './model/symbol-records';
import { getSymbol } from './model/symbol-store';

/** Tools under which picked parts stay picked. */
const PART_TOOLS = new Set(['direct-selection', 'group-selection']);

/** Lets people pick parts of one instance with the Direct Selection tool and give them other colours. */
export function installPartRecoloring(app: App): void {
  app.own(
    wrap(instancePartHook, 'instance', before => (tool, node, event) => {
      return pickPart(tool, node, event) || !!before?.(tool, node, event);
    }),
    wrap(paintStyleHooks, 'applyStyle', before => (editor, patch, label, coalesce) => {
      const active = activeSymbolParts(editor);
      // One recolour key is enough to take the patch here; `setPartOverrides` then ignores its
      // other keys.
      if (!active || !RECOLOR_KEYS.some(key => key in patch))
        return before?.(editor, patch, label, coalesce) ?? false;
      editor.setStyle(patch as Partial<StyleFields>);
      const { doc } = editor;
      changeInStep(doc, label || 'Recolor Symbol Part', coalesce ?? null, () =>
        setPartOverrides(doc, active.inst, active.parts, patch),
      );
      return true;
    }),
    wrap(paintStyleHooks, 'commonStyle', before => (editor, key) => {
      const value = commonPartValue(editor, key);
      // Null is a real answer here, given when the picked parts have no value for the key, so `??`
      // would wrongly pass it on to the earlier hook.
      return value === undefined ? before?.(editor, key) : value;
    }),
  );
  app.on('tool', id => {
    if (!PART_TOOLS.has(id)) for (const editor of app.editors) clearSymbolParts(editor);
  });
}

/** Picks the part of a dynamic instance that was pressed; with Shift it is added to the others, or taken away. */
function pickPart(tool: Tool, node: Node, event: ToolEvent): boolean {
  const { editor } = tool;
  const definition = editor && isInstance(node) ? getSymbol(editor.doc, node.symbol) : null;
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
  if (!hit?.masterId) return false;
  const { symbolParts, selection } = editor;
  // Earlier picks count only while the same instance is selected, so a Shift-press on another
  // instance starts a new set.
  const before = symbolParts?.instance === node.id && selection.has(node.id) ? symbolParts.parts : [];
  const parts = new Set(event.shift ? before : []);
  // `delete` returns true only if the part was there: with Shift, pressing b turns {a, b} into
  // {a}, and pressing c gives {a, b, c}.
  if (!parts.delete(hit.masterId)) parts.add(hit.masterId);
  editor.select([node.id]);
  editor.symbolParts = { instance: node.id, parts };
  editor.emit('selection');
  editor.emit('overlay');
  return true;
}
