/** What can't stand in names, and what would end their line. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for.
const FORBIDDEN = /[<>/\\":;?*|=`,\0-\x1f\x7f]/g;
const LONGEST = 255;

/** A name as drawings can have it. */
export const allowedName = (name: string): string => name.replace(FORBIDDEN, '_').slice(0, LONGEST);

/** A layer's name or any other, with a number behind it where that is taken; capitals don't count. */
export function uniqueName(name: string, taken: Set<string>): string {
  const plain = allowedName(name) || 'Layer';
  let unique = plain;
  for (let number = 2; taken.has(unique.toLowerCase()); number++) {
    const ending = `_${number}`;
    unique = plain.slice(0, LONGEST - ending.length) + ending;
  }
  taken.add(unique.toLowerCase());
  return unique;
}
