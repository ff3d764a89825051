import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { commentMentions, mentionParts } from '../protocol/comment-operations';

/** Who may be mentioned in the active document: everybody who is in it or has access, but for the user. */
export function mentionCandidates({ collab, editor }: App): string[] {
  const session = collab?.sessionOf(editor);
  if (!session) return [];
  const members = collab!.knownMembers(editor!);
  const people = [...session.participants(), ...members, ...(session.owner ? [session.owner] : [])];
  const names = new Map(people.map(({ username }) => [username.toLowerCase(), username]));
  names.delete(session.user.username.toLowerCase());
  return [...names.values()].filter(isMentionable).sort((a, b) => a.localeCompare(b));
}

/** Guests may call themselves what no text could mention. */
const isMentionable = (name: string) => commentMentions(`@${name}`)[0] === name.toLowerCase();

/** A text in which those who are known by these names, in lower case, are set apart. */
export function renderMentions(text: string, known: ReadonlySet<string>): (Node | string)[] {
  return mentionParts(text, known).map(part =>
    part.mention ? buildElement('span.mention', part.text) : part.text,
  );
}
