import { encodingNamed } from '../../../engines/pdf/fonts/encodings';
import type { PdfFont } from '../../../engines/pdf/fonts/pdf-font';
import { byteText } from '../../../engines/pdf/objects/lexer';
import { psMatrix, psNameLiteral } from './ps-syntax';

const WEIGHTS: Readonly<Record<number, string>> = {
  ...{ 100: 'Thin', 200: 'Extralight', 300: 'Light', 500: 'Medium', 600: 'Semibold', 700: 'Bold' },
  ...{ 800: 'Extrabold', 900: 'Black' },
};

/** The lines that define a font under a name. */
export function fontDefinition(font: PdfFont, name: string): string[] {
  return font.type3
    ? drawnFont(font, name)
    : [`${name} ${psNameLiteral(font.baseFont || 'Helvetica')} TQencode`];
}

/** The codes of text in a standard font, as an array of names. */
export function windowsEncoding(): string {
  const encoding = encodingNamed('WinAnsiEncoding')!;
  const names = Array.from({ length: 256 }, (_, code) => `/${encoding.get(code) ?? '.notdef'}`);
  return `/TQwin [${names.join(' ').replace(/(.{1,200}) /g, '$1\n')}] def`;
}

/** The name of a face, so that programs which have it can set the text again. */
function faceName({ descriptor, baseFont }: PdfFont): string {
  const family = descriptor?.get('FontFamily');
  const weight = WEIGHTS[descriptor?.num('FontWeight', 400) ?? 400] ?? '';
  const style = `${weight}${descriptor?.num('ItalicAngle') ? 'Italic' : ''}`;
  const base = typeof family === 'string' && /^[\x20-\x7e]+$/.test(family) ? family : baseFont || 'Text';
  return `${base.replace(/[^\w]/g, '')}${style && `-${style}`}`;
}

/** A font whose glyphs are shapes of the file. They are named after their characters. */
function drawnFont(font: PdfFont, name: string): string[] {
  const { dict, matrix } = font;
  const glyphs: string[] = [];
  const codes: string[] = [];
  const used = new Set<string>();
  for (let code = 0; code < 256; code++) {
    const procedure = font.charProc(code);
    if (!procedure) continue;
    const [glyph] = font.decode(String.fromCharCode(code));
    const units = Array.from(glyph.unicode, letter => letter.codePointAt(0)!.toString(16).toUpperCase());
    const plain = units.length === 1 && units[0].length <= 4 ? `uni${units[0].padStart(4, '0')}` : `g${code}`;
    const own = used.has(plain) ? `${plain}.${code}` : plain;
    used.add(own);
    glyphs.push(` /${own} {${glyphProcedure(byteText(procedure.decoded))}}`);
    codes.push(`dup ${code} /${own} put`);
  }
  const box = dict.numbers('FontBBox', 4) ?? [0, 0, 0, 0];
  return [
    `${name} << /FontType 3 /FontName /${faceName(font)} /FontMatrix [${psMatrix(matrix)}] /FontBBox [${box.join(' ')}]`,
    '/Encoding 256 array 0 1 255 {1 index exch /.notdef put} for',
    ...codes,
    `/TQglyphs <<`,
    ...glyphs,
    '>>',
    '/BuildGlyph {TQglyph} /BuildChar {1 index /Encoding get exch get TQglyph} >> definefont pop',
  ];
}

const GLYPH_OPERATORS: Readonly<Record<string, string>> = {
  d0: 'setcharwidth',
  d1: 'setcachedevice',
  f: 'fill',
};

const glyphProcedure = (content: string) =>
  content
    .trim()
    .split(/\s+/)
    .map(word => GLYPH_OPERATORS[word] ?? word)
    .join(' ')
    .replace(/(.{1,200}) /g, '$1\n');
