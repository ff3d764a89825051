import { loadOnce } from '../../base/load-once';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { onEditor } from '../../shell/commands/conditions';
import { activeTypeSession } from '../attributes/type-targets';

const operations = loadOnce(() => import('./wrap-operations'));

/** Returns the selected objects that text can wrap around. */
export function wrapTargets(editor: Editor): Node[] {
  return editor.topSelection().flatMap(id => {
    const node = editor.doc.get(id);
    return node && node.type !== 'layer' ? node : [];
  });
}

const targetsOf = (app: App) => (app.editor && !activeTypeSession(app) ? wrapTargets(app.editor) : []);

export const WRAP_COMMANDS: readonly Command[] = [
  {
    id: 'textWrap.make',
    label: 'Make',
    enabled: app => targetsOf(app).length > 0,
    run: onEditor(async editor => (await operations()).makeTextWrap(editor)),
  },
  {
    id: 'textWrap.release',
    label: 'Release',
    enabled: app => targetsOf(app).some(node => node.textWrap),
    run: onEditor(async editor => (await operations()).releaseTextWrap(editor)),
  },
  {
    id: 'textWrap.options',
    label: 'Text Wrap Options...',
    enabled: app => targetsOf(app).length > 0,
    run: async app => (await operations()).openTextWrapOptions(app),
  },
];
