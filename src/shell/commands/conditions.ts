import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';

/** When commands are enabled. */
export const hasEditor = (app: App): boolean => !!app.editor;

export const hasSelectedObjects = (app: App): boolean => !!app.editor?.hasSelection();

/** Some selected node passes the test. */
export const selectionHas = (test: (node: Node) => unknown) => (app: App) =>
  !!app.editor?.selectedNodes().some(test);

/** At least so many objects are selected, those inside another selected one not counted. */
export const minTopSelection = (count: number) => (app: App) =>
  !!app.editor && app.editor.topSelection().length >= count;

/** The body of a command that needs an open document. */
export const onEditor =
  (run: (editor: Editor, app: App, argument?: unknown) => unknown) =>
  (app: App, argument?: unknown): unknown =>
    app.editor ? run(app.editor, app, argument) : undefined;
