import type { App } from '../shell/app/app';

/** Ends isolation within groups that are about to be dissolved. */
export async function leaveIsolated(app: App, ids: readonly string[]): Promise<void> {
  const { doc, isolation } = app.editor!;
  if (isolation && ids.some(id => id === isolation || doc.isAncestor(id, isolation)))
    await app.commands.run('object.exitIsolation');
}
