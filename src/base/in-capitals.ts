/**
 * Converts a text to uppercase for comparisons, without changing its length. Letters with longer capitals
 * stay as they are.
 */
export function inCapitals(text: string): string {
  const capitals = text.toUpperCase();
  if (capitals.length === text.length) return capitals;
  return text.replace(/\p{Ll}/gu, letter => {
    const capital = letter.toUpperCase();
    return capital.length === letter.length ? capital : letter;
  });
}
