/** Characters that aren't allowed in names, and control characters. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for.
const FORBIDDEN = /[<>/\\":;?*|=`,\0-\x1f\x7f]/g;
const LONGEST = 255;

/** Returns a name without invalid characters. */
export const allowedName = (name: string): string => name.replace(FORBIDDEN, '_').slice(0, LONGEST);

/** Returns a unique name, with a number added if it is taken. Names aren't case-sensitive. */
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
