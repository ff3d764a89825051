import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';

export const hasEditor = (app: App): boolean => !!app.editor;

export const hasSelectedObjects = (app: App): boolean => !!app.editor?.hasSelection();

/** Enabled if a selected node passes the test. */
export const selectionHas = (test: (node: Node) => unknown) => (app: App) =>
  !!app.editor?.selectedNodes().some(test);

/** Enabled if at least `count` objects are selected. Objects inside other selected ones don't count. */
export const minTopSelection = (count: number) => (app: App) =>
  !!app.editor && app.editor.topSelection().length >= count;

/** Returns a `run` function that does nothing without an open document. */
export const onEditor =
  (run: (editor: Editor, app: App, argument?: unknown) => unknown) =>
  (app: App, argument?: unknown): unknown =>
    app.editor ? run(app.editor, app, argument) : undefined;
