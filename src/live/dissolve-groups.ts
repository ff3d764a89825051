import type { App } from '../shell/app/app';

/**
 * Replaces groups with the objects that `dissolve` returns, as one undo step, and selects these. Leaves
 * isolation mode first if one of the groups is isolated.
 */
export async function dissolveGroups(
  app: App,
  label: string,
  ids: readonly string[],
  dissolve: (id: string) => string | readonly string[],
): Promise<void> {
  const editor = app.editor!;
  const { doc, isolation } = editor;
  if (isolation && ids.some(id => id === isolation || doc.isAncestor(id, isolation)))
    await app.commands.run('object.exitIsolation');
  doc.transact(label, () => editor.select(ids.flatMap(dissolve)));
}
