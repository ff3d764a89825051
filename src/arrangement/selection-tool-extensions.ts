/*
 * Hooks guides, key objects and artboard marks into the Selection tool and the canvas overlay. The
 * tool's handlers are wrapped, so the added behavior runs first and then passes control on, except
 * where a guide has handled the key. Listeners on the app and its editors drop the selected guide
 * or key object once it no longer applies.
 */
import { plug, wrap } from '../base/plug';
import { onArtwork, overlayPainters } from '../core/render/canvas-hooks';
import type { App } from '../shell/app/app';
import { eachEditor } from '../shell/app/each-editor';
import { setAlignKey } from '../tools/commands/align-target';
import { canvasWidgets } from '../tools/selection/canvas-widgets';
import { SelectionTool } from '../tools/selection/selection-tool';
import { drawKeyObject, followKeyObject, toggleKeyObject } from './align/key-object';
import { drawArtboardMarks } from './artboards/artboard-marks';
import { guideWidget } from './guides/guide-widget';
import { drawSelectedGuide, guideKeyDown, selectGuide } from './guides/guides';

/** Extends the Selection tool: it can select and move guides and choose a key object. */
export function installSelectionToolExtensions(app: App): void {
  const tool = app.getTool('selection');
  if (tool instanceof SelectionTool) {
    app.own(
      plug(canvasWidgets, guideWidget(tool)),
      wrap(tool, 'onPointerDown', press => event => {
        // Runs before the press is handled, so that a guide selected by this very press isn't
        // cleared again.
        if (tool.editor) selectGuide(tool.editor, null);
        press(event);
      }),
      wrap(tool, 'startMove', start => (event, click) => {
        // A click callback from the caller takes precedence. Toggling the key object is offered
        // for a plain press with at least two top-level objects selected.
        const isPlain = !click && !event.shift && !event.alt;
        const several = (tool.editor?.topSelection().length ?? 0) > 1;
        start(event, isPlain && several ? () => toggleKeyObject(app, tool, event) : click);
      }),
      wrap(
        tool,
        'onKeyDown',
        press => event => (!!tool.editor && !tool.drag && guideKeyDown(tool.editor, event)) || press(event),
      ),
    );
  }
  app.own(
    plug(overlayPainters, (context, editor, { selection }) => {
      drawArtboardMarks(context, editor, selection);
      drawSelectedGuide(context, editor, selection);
    }),
    plug(
      overlayPainters,
      onArtwork((context, editor) => drawKeyObject(context, editor, app)),
    ),
  );
  app.on('active-editor', () => app.alignKey && setAlignKey(app, null));
  eachEditor(app, editor => {
    editor.on('selection', () => {
      // An empty selection leaves the guide selected, so clearing the objects doesn't also lose
      // the guide.
      if (editor.selection.size) selectGuide(editor, null);
      followKeyObject(app, editor);
    });
    editor.on('doc-change', () => {
      // Compares with null because 0 is a usable key that a truth test would skip.
      if (editor.selectedGuide != null && !editor.doc.root.guides[editor.selectedGuide])
        selectGuide(editor, null);
    });
  });
}
