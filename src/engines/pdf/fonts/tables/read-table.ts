/**
 * The words of a table file by the names of its parts. A part begins with a line of a colon and its names; lines with a
 * number sign are for people.
 */
export function readTable(text: string): Map<string, string[]> {
  const parts = new Map<string, string[]>();
  let words: string[] = [];
  for (const line of text.split('\n')) {
    if (line.startsWith('#')) continue;
    if (line.startsWith(': ')) {
      words = [];
      for (const name of line.slice(2).split(' ')) parts.set(name, words);
    } else if (line) words.push(...line.split(' '));
  }
  return parts;
}

/** Something that is made when it is first asked for, and kept. */
export function once<T extends object>(make: () => T): () => T {
  let made: T | undefined;
  return () => (made ??= make());
}
