import { clamp } from '../../../base/numbers';
import type { PdfFont } from '../../../engines/pdf/fonts/pdf-font';
import { PdfLexer, textBytes } from '../../../engines/pdf/objects/lexer';
import { formatPdfNumber as f } from '../../../engines/pdf/objects/pdf-syntax';
import { decodeTextString } from '../../../engines/pdf/objects/text-strings';
import {
  EOF,
  isCommand,
  PdfDict,
  PdfName,
  PdfStream,
  type PdfValue,
} from '../../../engines/pdf/objects/values';
import type { PdfContentInterpreter } from './content-interpreter';
import { numbersOf, type Work } from './operators';

/** Between the border of a field and its text, in points. */
const PADDING = 2;
/** How far the baseline lies below the middle of a line, as a share of the type size. */
const BELOW_MIDDLE = 0.37;
const LEADING = 1.15;
const MULTILINE = 1 << 12;
const PASSWORD = 1 << 13;

/**
 * The look of a field that was filled by a program which left that to viewers: its value in the font, size and colour that
 * the field names. Null for buttons and signatures.
 */
export function* fieldAppearance(
  it: PdfContentInterpreter,
  field: PdfDict,
  rect: readonly number[],
): Work<PdfStream | null> {
  const type = inherited(field, 'FT');
  if (!(type instanceof PdfName) || (type.name !== 'Tx' && type.name !== 'Ch')) return null;
  const form = it.doc.catalog.dict('AcroForm');
  const resources = inherited(field, 'DR') ?? form?.get('DR');
  const style = inherited(field, 'DA') ?? form?.get('DA');
  const [w, h] = [Math.abs(rect[2] - rect[0]), Math.abs(rect[3] - rect[1])];
  const flags = Number(inherited(field, 'Ff') ?? 0);
  const value = inherited(field, 'V');
  const given = decodeTextString(Array.isArray(value) ? it.doc.fetch(value[0]) : value);

  const { fontName, size: stated, colour } = readStyle(typeof style === 'string' ? style : '');
  const fonts = resources instanceof PdfDict ? resources.dict('Font') : null;
  const font = yield* it.fontOf(fonts?.getRaw(fontName));
  const text = inCodesOf(font, flags & PASSWORD ? given.replace(/./g, '*') : given);
  const isMultiline = (flags & MULTILINE) > 0;
  const size = stated || (isMultiline ? 12 : clamp(h * 0.66, 4, 12));
  const lines = text ? (isMultiline ? wrapped(text, font, (w - 2 * PADDING) / size) : [text]) : [];

  const align = Number(inherited(field, 'Q') ?? 0);
  const first = isMultiline ? h - PADDING - size : h / 2 - BELOW_MIDDLE * size;
  const shown = lines.map((line, i) => {
    const free = w - 2 * PADDING - widthOf(line, font) * size;
    const x = PADDING + (align === 1 ? free / 2 : align === 2 ? free : 0);
    return `1 0 0 1 ${f(x)} ${f(first - i * LEADING * size)} Tm ${literal(line)} Tj`;
  });
  const content = `${frame(field, w, h)} q 0 0 ${f(w)} ${f(h)} re W n
    BT ${colour} /${fontName} ${f(size)} Tf ${shown.join(' ')} ET Q`;
  const dict = new PdfDict(it.doc);
  dict.set('BBox', [0, 0, w, h]);
  if (resources instanceof PdfDict) dict.set('Resources', resources);
  return new PdfStream(dict, textBytes(content));
}

/** What a field or one that it belongs to says. */
function inherited(field: PdfDict, key: string): PdfValue | undefined {
  let found: PdfDict | null = field;
  for (let depth = 0; found && depth < 20; depth++, found = found.dict('Parent'))
    if (found.has(key)) return found.get(key);
  return undefined;
}

/** The font, size and colour that a piece of content chooses. */
function readStyle(style: string): { fontName: string; size: number; colour: string } {
  const lexer = new PdfLexer(textBytes(style));
  const args: (PdfName | number)[] = [];
  const found = { fontName: 'Helv', size: 0, colour: '0 g' };
  for (let token = lexer.next(); token !== EOF; token = lexer.next()) {
    if (typeof token === 'number' || token instanceof PdfName) {
      args.push(token);
      continue;
    }
    const [first, second] = args;
    if (isCommand(token, 'Tf') && first instanceof PdfName) {
      found.fontName = first.name;
      found.size = Number(second) || 0;
    } else if (isCommand(token) && ['g', 'rg', 'k'].includes(token.cmd))
      found.colour = `${numbersOf(args)
        .map(each => f(each))
        .join(' ')} ${token.cmd}`;
    args.length = 0;
  }
  return found;
}

/** The background and the border of a field. */
function frame(field: PdfDict, w: number, h: number): string {
  const look = field.dict('MK');
  const colour = (key: string, operators: readonly string[]) => {
    const components = look?.numbers(key) ?? [];
    const operator = operators[[1, 3, 4].indexOf(components.length)];
    return operator ? `${components.map(each => f(each)).join(' ')} ${operator}` : null;
  };
  const [background, border] = [colour('BG', ['g', 'rg', 'k']), colour('BC', ['G', 'RG', 'K'])];
  const width = field.dict('BS')?.num('W', 1) ?? 1;
  const inner = `${f(width / 2)} ${f(width / 2)} ${f(w - width)} ${f(h - width)}`;
  return [
    background ? `${background} 0 0 ${f(w)} ${f(h)} re f` : '',
    border && width > 0 ? `${border} ${f(width)} w ${inner} re S` : '',
  ].join(' ');
}

/** The width of a text at a size of 1. */
function widthOf(text: string, font: PdfFont | null): number {
  return font?.decode(text).reduce((sum, { width }) => sum + width, 0) ?? text.length * 0.5;
}

/** Lines that fit a width at a size of 1. */
function wrapped(text: string, font: PdfFont | null, width: number): string[] {
  return text.split(/\r\n?|\n/).flatMap(paragraph => {
    const lines = [''];
    for (const word of paragraph.split(' ')) {
      const last = lines.length - 1;
      const longer = lines[last] ? `${lines[last]} ${word}` : word;
      if (lines[last] && widthOf(longer, font) > width) lines.push(word);
      else lines[last] = longer;
    }
    return lines;
  });
}

/** A text in the codes of a font, of which each is a character. Letters that it doesn't have become question marks. */
function inCodesOf(font: PdfFont | null, text: string): string {
  const codes = new Map<string, string>();
  for (let code = 255; font && code >= 32; code--) {
    const character = String.fromCharCode(code);
    const [glyph] = font.decode(character);
    if (glyph?.cid === undefined && glyph?.unicode) codes.set(glyph.unicode, character);
  }
  return Array.from(text, letter => codes.get(letter) ?? (letter <= '\xff' ? letter : '?')).join('');
}

const literal = (text: string) => `(${text.replace(/[\\()]/g, '\\$&')})`;
