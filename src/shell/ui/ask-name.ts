import type { App } from '../app/app';

/** Asks for a name. Returns undefined if the user cancels or leaves it empty. */
export async function askName(
  app: App,
  title: string,
  value: string,
  { label = 'Name', description }: { label?: string; description?: string } = {},
): Promise<string | undefined> {
  const answer = await app.dialogs.form<{ name: string }>({
    title,
    description,
    fields: [{ key: 'name', label, value }],
  });
  return answer?.name.trim() || undefined;
}
