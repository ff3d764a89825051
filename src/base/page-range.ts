/**
 * Parses a text such as "1-3, 5". Returns the indexes of the pages in the order in which they are first
 * named, or null if there are none or one doesn't exist.
 */
export function parseRange(text: string, count: number): number[] | null {
  const pages = new Set<number>();
  for (const piece of text.split(/[\s,;]+/).filter(Boolean)) {
    const [, from, to = from] = /^(\d+)(?:-(\d+))?$/.exec(piece) ?? [];
    const [first, last] = [Number(from), Number(to)].sort((a, b) => a - b);
    if (!(first >= 1 && last <= count)) return null;
    for (let page = first; page <= last; page++) pages.add(page - 1);
  }
  return pages.size ? [...pages] : null;
}
