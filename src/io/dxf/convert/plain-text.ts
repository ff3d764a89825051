/** Returns the character for a control code, which is written as ^ and a letter. */
export function controlled(letter: string): string {
  if (letter === ' ') return '^';
  const code = letter.charCodeAt(0) - 64;
  if (code > 31) return String.fromCharCode(code);
  return code === 9 ? '\t' : code === 10 ? '\n' : '';
}

export const letterOf = (hex: string) => String.fromCharCode(Number.parseInt(hex, 16));

export const SIGNS: Readonly<Record<string, string>> = {
  d: '°',
  p: '±',
  c: '⌀',
  u: '',
  o: '',
  k: '',
  '%': '%',
};

/** Returns a line of text without its formatting codes. */
export function textPlain(text: string): string {
  return text.replace(
    /%%([dpcuok%])|\\U\+([\da-f]{4})|\^(.)/gi,
    (_, sign?: string, hex?: string, control?: string) =>
      sign ? SIGNS[sign.toLowerCase()] : hex ? letterOf(hex) : controlled(control!),
  );
}
