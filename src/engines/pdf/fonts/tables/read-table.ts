/**
 * Parses a table file into lists of words, by the names of its parts. A part starts with a line that has a
 * colon and its names. Lines that start with a number sign are comments.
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
