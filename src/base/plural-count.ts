/** Returns a number with its noun, such as "1 page" or "2 pages". */
export function pluralCount(count: number, noun: string, plural = `${noun}s`): string {
  return `${count.toLocaleString()} ${count === 1 ? noun : plural}`;
}
