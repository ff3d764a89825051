import type { App } from '../shell/app/app';

/**
 * Puts what `dissolve` answers in the place of groups, as one step, and selects it. Whoever is isolated in one of them
 * leaves it first.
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
