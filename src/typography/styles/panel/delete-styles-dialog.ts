import type { App } from '../../../shell/app/app';
import { deleteStyles } from '../edit-styles';
import { styleUsage } from '../style-state';
import { documentStyles, STYLE_KINDS, type StyleKind } from '../text-styles';

/** Deletes styles. Asks how to handle text that uses them. Returns whether they were deleted. */
export async function deleteWithQuestion(
  app: App,
  kind: StyleKind,
  ids: readonly string[],
): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const used = styleUsage(editor.doc)[kind];
  if (!ids.some(id => used.has(id))) return deleteStyles(app, kind, ids) > 0;

  const list = documentStyles(editor.doc)[kind];
  const names = list.filter(({ id }) => ids.includes(id)).map(({ name }) => name);
  const others = list.filter(({ id }) => !ids.includes(id));
  const one = names.length === 1;
  const answer = await app.dialogs.form<{ replaceWith: string }>({
    title: `Delete ${one ? STYLE_KINDS[kind].one : STYLE_KINDS[kind].title}`,
    description: `${names.join(', ')} ${one ? 'is' : 'are'} in use. Text using ${one ? 'it' : 'them'} can keep its look without a style, or take another style.`,
    okLabel: 'Delete',
    fields: [
      {
        key: 'replaceWith',
        label: 'Text Using It',
        type: 'select',
        value: '',
        options: [
          { value: '', label: 'Keep its attributes (no style)' },
          ...others.map(({ id, name }) => ({ value: id, label: `Apply ${name}` })),
        ],
      },
    ],
  });
  if (!answer || editor !== app.editor) return false;
  return deleteStyles(app, kind, ids, { replaceWith: answer.replaceWith || null }) > 0;
}
