import { aciColor, trueColor } from '../colors';
import { plainLetters } from '../read/records';
import { controlled, letterOf, SIGNS, textPlain } from './plain-text';

/** The formatting of a part of a text. Absent values are those of the whole text. */
export interface StretchLook {
  color?: string;
  /** The height of capitals in drawing units. */
  height?: number;
  /** The name of a font. */
  font?: string;
  isBold?: boolean;
  isItalic?: boolean;
  underline?: boolean;
  strike?: boolean;
  /** Set for a stacked fraction with an empty half, by which drawings write text such as m². */
  position?: 'super' | 'sub';
}

export interface Stretch {
  text: string;
  look: StretchLook;
}

const CODES =
  /\\(?:(?<end>[PN])|(?<space>~)|(?<kind>[ACFHQTWfhcpqtw])(?<value>[^;]{0,500});|(?<line>[LlOoKk])|S(?<stack>[^;]{0,500});|U\+(?<hex>[\da-fA-F]{4})|(?<plain>[\\{}]))|(?<brace>[{}])|%%(?<sign>[dpcDPC])|\^(?<control>.)/g;

/** Splits the text of an MTEXT by its formatting codes. A double backslash stands for a single one. */
export function mtextStretches(text: string, height = 1): Stretch[] {
  const stretches: Stretch[] = [];
  const outer: StretchLook[] = [];
  let look: StretchLook = {};
  const add = (letters: string) => {
    const last = stretches.at(-1);
    if (last?.look === look) last.text += letters;
    else if (letters) stretches.push({ text: letters, look });
  };
  let passed = 0;
  for (const match of text.matchAll(CODES)) {
    add(text.slice(passed, match.index));
    passed = match.index + match[0].length;
    const { kind, value, line, brace, ...letters } = match.groups!;
    if (kind) look = changed(look, kind, value, height);
    else if (line) look = lined(look, line);
    else if (brace === '{') outer.push(look);
    else if (brace) look = outer.pop() ?? look;
    else {
      const [, upper, lower] = /^\s*(.*?)\s*\^\s*(.*?)\s*$/.exec(letters.stack ?? '') ?? [];
      const position = !upper === !lower ? null : upper ? 'super' : 'sub';
      const around = look;
      if (position) look = { ...look, position };
      add(position ? plainLetters(upper || lower) : lettersOf(letters));
      look = around;
    }
  }
  add(text.slice(passed));
  return stretches;
}

/** Splits the text of a TEXT by its codes for underline and strikethrough. */
export function lineStretches(text: string): Stretch[] {
  const stretches: Stretch[] = [];
  let look: StretchLook = {};
  let passed = 0;
  const add = (end?: number) => {
    const letters = textPlain(text.slice(passed, end));
    if (letters) stretches.push({ text: letters, look });
  };
  for (const { 0: code, 1: line, index } of text.matchAll(/%%(?:([uk])|.)/gi)) {
    if (!line) continue;
    add(index);
    passed = index + code.length;
    look = /u/i.test(line) ? { ...look, underline: !look.underline } : { ...look, strike: !look.strike };
  }
  add();
  return stretches;
}

function lettersOf({
  end,
  space,
  stack,
  hex,
  sign,
  control,
  plain,
}: Record<string, string | undefined>): string {
  if (end) return '\n';
  if (space) return '\u00a0';
  if (stack !== undefined)
    return plainLetters(stack)
      .replace(/[\^/#]\s?/, '/')
      .replace(/\\(.)/g, '$1');
  if (hex) return letterOf(hex);
  if (sign) return SIGNS[sign.toLowerCase()];
  return control ? controlled(control) : (plain ?? '');
}

function changed(look: StretchLook, kind: string, value: string, height: number): StretchLook {
  const number = Number.parseFloat(value);
  if (kind === 'f' || kind === 'F') {
    const [font, ...flags] = value.split('|');
    return font ? { ...look, font, isBold: flags.includes('b1'), isItalic: flags.includes('i1') } : look;
  }
  if (!(number >= 0)) return look;
  if (kind === 'H' && number)
    return { ...look, height: /x$/i.test(value) ? (look.height ?? height) * number : number };
  // The colors "by block" and "by layer" are that of the whole text.
  if (kind === 'C') return { ...look, color: number > 0 && number < 256 ? aciColor(number) : undefined };
  // Here, red is in the lowest byte.
  if (kind === 'c')
    return { ...look, color: trueColor(((number & 255) << 16) | (number & 0xff00) | ((number >> 16) & 255)) };
  return look;
}

function lined(look: StretchLook, line: string): StretchLook {
  const isOn = line === line.toUpperCase();
  if (line === 'L' || line === 'l') return { ...look, underline: isOn };
  return line === 'K' || line === 'k' ? { ...look, strike: isOn } : look;
}
