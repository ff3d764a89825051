const REACH = 60;

/** Returns the text around a word, shortened at white space. */
export function wordContext(text: string, start: number, end: number): { before: string; after: string } {
  const from = Math.max(0, start - REACH);
  const to = Math.min(text.length, end + REACH);
  const before = text.slice(from, start);
  const after = text.slice(end, to);
  return {
    before: from > 0 ? `…${before.replace(/^\S*\s/, '')}` : before,
    after: to < text.length ? `${after.replace(/\s\S*$/, '')}…` : after,
  };
}
