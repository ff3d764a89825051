import { loadOnce } from '../../base/load-once';
import type { Node, TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, onEditor } from '../../shell/commands/conditions';
import { activeTypeSession } from '../attributes/type-targets';
import { isThreaded } from './story-frames';

const operations = loadOnce(() => import('./thread-operations'));

export const isAreaText = (node: Node | null | undefined): node is TextNode =>
  node?.type === 'text' && node.kind === 'area';

const selected = (editor: Editor) => editor.topSelection().flatMap(id => editor.doc.get(id) ?? []);

const threadedSelection = ({ editor }: App): TextNode[] =>
  editor ? selected(editor).filter(isThreaded) : [];

const canThread = (app: App) => {
  const nodes = app.editor && !activeTypeSession(app) ? selected(app.editor) : [];
  return nodes.length > 1 && nodes.some(isAreaText);
};

const hasThreaded = (app: App) => !activeTypeSession(app) && threadedSelection(app).length > 0;

export const THREAD_COMMANDS: readonly Command[] = [
  {
    id: 'type.thread.create',
    label: 'Create',
    enabled: canThread,
    run: async app => (await operations()).threadText(app),
  },
  {
    id: 'type.thread.release',
    label: 'Release Selection',
    enabled: hasThreaded,
    run: onEditor(async ({ doc }, app) => {
      const ids = threadedSelection(app).map(({ id }) => id);
      (await operations()).releaseThreads(doc, ids);
    }),
  },
  {
    id: 'type.thread.remove',
    label: 'Remove Threading',
    enabled: hasThreaded,
    run: onEditor(async ({ doc }, app) => {
      const ids = threadedSelection(app).map(({ id }) => id);
      return (await operations()).removeThreads(doc, ids);
    }),
  },
  {
    id: 'view.textThreads',
    label: 'Show Text Threads',
    shortcut: 'Shift+Mod+Y',
    enabled: hasEditor,
    checked: app => !!app.editor?.viewOptions.textThreads,
    run: onEditor(editor => editor.setViewOption('textThreads', !editor.viewOptions.textThreads)),
  },
];
