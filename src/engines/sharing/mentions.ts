export interface MentionPart {
  text: string;
  /** The name of the mentioned person, if this part is a mention. */
  mention?: string;
}

/** Prevents matches that end inside a word. Only for scripts that put spaces between words. */
const END_OF_NAME = String.raw`(?![.-]*[\w\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\p{M}])`;

/** Splits a text into mentions of known people and the text between them. The longest matching name wins. */
export function mentionParts(text: string, known: Iterable<string>): MentionPart[] {
  const names = [...known].filter(name => name.trim()).sort((a, b) => b.length - a.length);
  const parts: MentionPart[] = [];
  let end = 0;
  for (const { 0: found, 1: mention, index } of names.length ? text.matchAll(mentionOf(names)) : []) {
    if (index > end) parts.push({ text: text.slice(end, index) });
    parts.push({ text: found, mention });
    end = index + found.length;
  }
  if (end < text.length) parts.push({ text: text.slice(end) });
  return parts;
}

function mentionOf(names: readonly string[]): RegExp {
  const literal = names.map(name => name.replace(/[\\^$.*+?()[\]{}|/]/g, String.raw`\$&`));
  return new RegExp(String.raw`(?<![\w@])@(${literal.join('|')})${END_OF_NAME}`, 'giu');
}
