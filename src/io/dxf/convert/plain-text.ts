import { plainLetters } from '../read/records';

/** What a control character, written as ^ and a letter, comes to. */
function controlled(letter: string): string {
  if (letter === ' ') return '^';
  const code = letter.charCodeAt(0) - 64;
  if (code > 31) return String.fromCharCode(code);
  return code === 9 ? '\t' : code === 10 ? '\n' : '';
}

const letterOf = (hex: string) => String.fromCharCode(Number.parseInt(hex, 16));

const SIGNS: Readonly<Record<string, string>> = { d: '°', p: '±', c: '⌀', u: '', o: '', k: '', '%': '%' };

/** The letters of a line of text, without what it says about their look. */
export function textPlain(text: string): string {
  return text.replace(
    /%%([dpcuok%])|\\U\+([\da-f]{4})|\^(.)/gi,
    (_, sign?: string, hex?: string, control?: string) =>
      sign ? SIGNS[sign.toLowerCase()] : hex ? letterOf(hex) : controlled(control!),
  );
}

/** The same of a text with paragraphs. A backslash that was written twice is one, whatever follows. */
export function mtextPlain(text: string): string {
  return text.replace(
    /\\(?:([PN])|(~)|[ACFHQTWfhcpqtw][^;]{0,500};|[LlOoKk]|S([^;]{0,500});|U\+([\da-fA-F]{4})|([\\{}]))|[{}]|%%([dpcDPC])|\^(.)/g,
    (
      _,
      end?: string,
      space?: string,
      stack?: string,
      hex?: string,
      plain?: string,
      sign?: string,
      control?: string,
    ) => {
      if (end) return '\n';
      if (space) return '\u00a0';
      if (stack !== undefined)
        return plainLetters(stack)
          .replace(/[\^/#]\s?/, '/')
          .replace(/\\(.)/g, '$1');
      if (hex) return letterOf(hex);
      if (sign) return SIGNS[sign.toLowerCase()];
      return control ? controlled(control) : (plain ?? '');
    },
  );
}
