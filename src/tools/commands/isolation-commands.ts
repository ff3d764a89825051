import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { onEditor } from '../../shell/commands/conditions';
import { editedPlaces, editedPlacesInOrder } from './edited-places';

export const ISOLATION_COMMANDS: readonly Command[] = [
  {
    id: 'object.isolate',
    label: app => {
      const id = isolationCandidate(app);
      const isGroup = !id || app.editor?.doc.get(id)?.type === 'group';
      return isGroup ? 'Isolate Selected Group' : 'Isolate Selected Object';
    },
    enabled: (app, argument) => idOf(argument) ?? isolationCandidate(app),
    run: onEditor((editor, app, argument) => {
      editor.isolation = idOf(argument) ?? isolationCandidate(app);
      editor.isolationLeaf = null;
      editor.clearSelection();
      editor.emit('isolation');
      editor.invalidate();
    }),
  },
  {
    id: 'object.exitIsolation',
    label: 'Exit Isolation Mode',
    enabled: app => editedPlaces.some(place => place.isOpen?.(app)) || app.editor?.isolation,
    run: onEditor((editor, app) => {
      const places = editedPlacesInOrder();
      const leave = async (): Promise<unknown> => {
        const place = places.shift();
        return place ? place.leave(app, leave) : leaveIsolation(editor);
      };
      return leave();
    }),
  },
];

function leaveIsolation(editor: Editor): void {
  const { isolation } = editor;
  editor.isolation = editor.isolationLeaf = null;
  editor.select(isolation ? [isolation] : []);
  editor.emit('isolation');
  editor.invalidate();
}

const idOf = (argument: unknown) => (argument as { id?: string } | null | undefined)?.id;

/**
 * Returns the object that Isolate applies to: the first selected group, or otherwise the only selected
 * object.
 */
export function isolationCandidate({ editor }: App): string | null {
  if (!editor) return null;
  const group = editor.selectedNodes().find(node => node.type === 'group');
  if (group) return group.id;
  const [id, ...others] = editor.topSelection();
  if (!id || others.length || id === editor.isolation) return null;
  return editor.doc.get(id)?.type === 'layer' ? null : id;
}
