import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { drawNodeOutline, highlightLeaves, layerColorOf } from '../../core/render/selection-outlines';
import type { App } from '../../shell/app/app';
import { alignTarget, setAlignKey } from '../../tools/commands/align-target';
import type { SelectionTool } from '../../tools/selection/selection-tool';

/** Makes the clicked object the key object, or clears it. It has to be one of several selected objects. */
export function toggleKeyObject(app: App, tool: SelectionTool, event: ToolEvent): void {
  const { editor } = app;
  const hit = tool.hitAt(event);
  const target = hit && editor?.selectionTarget(hit.id);
  if (target && editor?.selection.has(target.id))
    setAlignKey(app, app.alignKey === target.id ? null : target.id);
}

/** Clears the key object if it is no longer selected together with others. */
export function followKeyObject(app: App, editor: Editor): void {
  const { alignKey } = app;
  if (!alignKey || editor !== app.editor) return;
  if (!editor.selection.has(alignKey) || editor.topSelection().length < 2) setAlignKey(app, null);
}

export function drawKeyObject(context: CanvasRenderingContext2D, editor: Editor, app: App): void {
  const { doc, view, viewOptions } = editor;
  const key = editor === app.editor && alignTarget(app) === 'key' ? doc.get(app.alignKey!) : undefined;
  if (!key || !viewOptions.edges) return;
  const color = layerColorOf(editor, key.id);
  for (const leaf of highlightLeaves(doc, key)) drawNodeOutline(context, doc, view, leaf, color, 3);
}
