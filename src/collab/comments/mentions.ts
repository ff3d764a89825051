import type { Editor } from '../../core/editor/editor';
import { mentionParts } from '../../engines/sharing/mentions';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';

/** Returns the names of everybody who is in a shared document or has access to it, including the user. */
export function knownNames({ collab }: App, editor: Editor | null): string[] {
  const session = collab?.sessionOf(editor);
  if (!session) return [];
  const members = collab!.knownMembers(editor!);
  const people = [
    ...session.participants(),
    ...members,
    ...(session.owner ? [session.owner] : []),
    session.user,
  ];
  const names = new Map(people.map(({ username }) => [username.toLowerCase(), username]));
  return [...names.values()].sort((a, b) => a.localeCompare(b));
}

/** Returns the names that can be mentioned in the active document: everybody's but the user's. */
export function mentionCandidates(app: App): string[] {
  const own = app.collab?.sessionOf(app.editor)?.user.username.toLowerCase();
  return knownNames(app, app.editor).filter(name => name.trim() && name.toLowerCase() !== own);
}

/** Returns a text with mentions of known names highlighted. */
export function renderMentions(text: string, known: Iterable<string>): (Node | string)[] {
  return mentionParts(text, known).map(part =>
    part.mention ? buildElement('span.mention', part.text) : part.text,
  );
}
