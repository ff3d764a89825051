import { getOrMake } from '../../../base/get-or-make';
import { encodingNamed } from '../../../engines/pdf/fonts/encodings';
import type { PdfFont } from '../../../engines/pdf/fonts/pdf-font';
import { byteText } from '../../../engines/pdf/objects/lexer';
import { psMatrix, psNameLiteral } from './ps-syntax';
import { CODES, fileInStrings, ownName, stretchOfFont } from './write-truetype-font';

const WEIGHTS: Readonly<Record<number, string>> = {
  100: 'Thin',
  200: 'Extralight',
  300: 'Light',
  500: 'Medium',
  600: 'Semibold',
  700: 'Bold',
  800: 'Extrabold',
  900: 'Black',
};

/** A string, and the name of the font that it is encoded for. */
export interface PsFontString {
  font: string;
  text: string;
}

/** The definitions of a program, to which fonts are added. */
interface PsDefinitions {
  readonly definitions: string[];
  /** Defines a value once, and returns its name. */
  define(text: string): string;
}

/** Converts the fonts of a PDF page to PostScript fonts. */
export class PsFonts {
  private readonly program: PsDefinitions;
  /** The names of PostScript fonts for each PDF font, by the first code that they cover. */
  private readonly names = new Map<PdfFont, Map<number, string>>();
  private count = 0;

  constructor(program: PsDefinitions) {
    this.program = program;
  }

  /** Splits text where it needs another font. */
  strings(font: PdfFont, text: string): PsFontString[] {
    if (font.subtype !== 'Type0') return [{ font: this.nameOf(font, 0), text }];
    const strings: PsFontString[] = [];
    for (const { code } of font.decode(text)) {
      const name = this.nameOf(font, code - (code % CODES));
      const letter = String.fromCharCode(code % CODES);
      const last = strings.at(-1);
      if (last?.font === name) last.text += letter;
      else strings.push({ font: name, text: letter });
    }
    return strings;
  }

  private nameOf(font: PdfFont, first: number): string {
    const names = getOrMake(this.names, font, () => new Map());
    let name = names.get(first);
    if (!name) {
      name = psNameLiteral(`TQfont${this.count++}`);
      names.set(first, name);
      this.program.definitions.push(...this.definition(font, name, first));
    }
    return name;
  }

  private definition(font: PdfFont, name: string, first: number): string[] {
    const { definitions } = this.program;
    if (font.type3) return drawnFont(font, name);
    const program = font.subtype === 'Type0' ? font.loadProgram() : null;
    if (program?.kind === 'sfnt')
      return stretchOfFont(font, name, first, this.program.define(fileInStrings(program.font)));
    if (!definitions.some(line => line.startsWith('/TQwin'))) definitions.push(windowsEncoding());
    return [`${name} ${psNameLiteral(font.baseFont || 'Helvetica')} TQencode`];
  }
}

/** Returns the definition of the encoding for standard fonts. */
function windowsEncoding(): string {
  const encoding = encodingNamed('WinAnsiEncoding')!;
  const names = Array.from({ length: 256 }, (_, code) => `/${encoding.get(code) ?? '.notdef'}`);
  return `/TQwin [${names.join(' ').replace(/(.{1,200}) /g, '$1\n')}] def`;
}

/** Returns the name of a face, so that programs which have it can edit the text. */
function faceName({ descriptor, baseFont }: PdfFont): string {
  const family = descriptor?.get('FontFamily');
  const weight = WEIGHTS[descriptor?.num('FontWeight', 400) ?? 400] ?? '';
  const style = `${weight}${descriptor?.num('ItalicAngle') ? 'Italic' : ''}`;
  const base = typeof family === 'string' && /^[\x20-\x7e]+$/.test(family) ? family : baseFont || 'Text';
  return `${base.replace(/[^\w]/g, '')}${style && `-${style}`}`;
}

/** Defines a font with drawn glyphs. Glyphs are named after their characters. */
function drawnFont(font: PdfFont, name: string): string[] {
  const { dict, matrix } = font;
  const glyphs: string[] = [];
  const codes: string[] = [];
  const used = new Set<string>();
  for (let code = 0; code < CODES; code++) {
    const procedure = font.charProc(code);
    if (!procedure) continue;
    const [glyph] = font.decode(String.fromCharCode(code));
    const own = ownName(glyph.unicode, code, used);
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
