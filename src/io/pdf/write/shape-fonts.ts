import { getOrMake } from '../../../base/get-or-make';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { subpathsBounds, transformAnchors } from '../../../core/geometry/curves';
import type { Matrix, Rect } from '../../../core/geometry/types';
import type { GlyphShape } from '../../../core/text/glyph-shapes';
import type { PdfFile } from '../../../engines/pdf/objects/pdf-file';
import { formatPdfNumber as f, pdfName, pdfTextString } from '../../../engines/pdf/objects/pdf-syntax';
import { faceStyleName } from '../../../engines/type/fonts/catalog';
import { pathOps } from './path-operators';

/** Units per em in glyph space. */
export const EM = 1000;
/** Maps shapes to glyph space, in which y runs up. */
const TO_GLYPH_SPACE: Matrix = [EM, 0, 0, -EM, 0, 0];
const SPACE = 32;

/** A shape in glyph space. Equal shapes are the same record. */
interface Drawn {
  id: number;
  path: string;
  box: Rect | null;
}

/** The code that shows a glyph. */
export interface GlyphCode {
  font: number;
  code: number;
  /** In glyph space. */
  width: number;
  /** The length of the code in a string. */
  bytes: 1 | 2;
}

interface Glyph extends Drawn {
  code: number;
  text: string;
  width: number;
}

interface ShapeFont {
  object: number;
  glyphs: Map<string, Glyph>;
  free: number[];
}

export type Face = Pick<ResolvedStyle, 'fontFamily' | 'fontWeight' | 'fontStyle'>;

/**
 * Writes each glyph shape once, as a form or in a font whose text can be searched and copied. Each font has
 * the used glyphs of one face, up to the number of single-byte codes.
 */
export class ShapeFonts {
  private readonly file: PdfFile;
  private readonly drawn = new WeakMap<GlyphShape, Drawn>();
  private readonly paths = new Map<string, Drawn>();
  private readonly forms = new Map<number, number | null>();
  private readonly fonts = new Map<string, { face: Face; parts: ShapeFont[] }>();

  constructor(file: PdfFile) {
    this.file = file;
  }

  /** Returns the form of a shape, which is painted in the current color; null if the shape is empty. */
  form(shape: GlyphShape): number | null {
    const { id, path, box } = this.draw(shape);
    let form = this.forms.get(id);
    if (form === undefined) {
      const { x, y, w, h } = box ?? { x: 0, y: 0, w: 0, h: 0 };
      const entries = `/Type /XObject /Subtype /Form /BBox [${[x, y, x + w, y + h].join(' ')}]`;
      form =
        box &&
        this.file.addStream(`${entries} /Matrix [${1 / EM} 0 0 ${-1 / EM} 0 0] /Resources << >>`, `${path}f`);
      this.forms.set(id, form);
    }
    return form;
  }

  /** Returns the code that shows a shape and is read as `text`. */
  code(face: Face, shape: GlyphShape, text: string): GlyphCode {
    const drawn = this.draw(shape);
    const width = Math.round(shape.advance * EM);
    const key = `${text}|${width}|${drawn.id}`;
    const faceKey = `${face.fontFamily}|${face.fontWeight}|${face.fontStyle}`;
    const font = getOrMake(this.fonts, faceKey, () => ({ face, parts: [] }));
    let part = font.parts.find(({ glyphs, free }) => free.length > 0 || glyphs.has(key));
    if (!part) font.parts.push((part = { object: this.file.alloc(), glyphs: new Map(), free: codes() }));
    let glyph = part.glyphs.get(key);
    if (!glyph) {
      const own = part.free.indexOf(text.length === 1 ? text.charCodeAt(0) : -1);
      const [code] = part.free.splice(own < 0 ? part.free.length - 1 : own, 1);
      part.glyphs.set(key, (glyph = { ...drawn, code, text, width }));
    }
    return { font: part.object, code: glyph.code, width, bytes: 1 };
  }

  /** Writes the fonts. No glyphs may be added afterward. */
  finish(): void {
    for (const { face, parts } of this.fonts.values())
      for (const { object, glyphs } of parts) this.write(object, face, [...glyphs.values()]);
  }

  private draw(shape: GlyphShape): Drawn {
    let drawn = this.drawn.get(shape);
    if (drawn) return drawn;
    const subpaths = shape.contours.map(({ anchors, closed }) => ({
      anchors: transformAnchors(anchors, TO_GLYPH_SPACE),
      closed,
    }));
    const path = pathOps(subpaths);
    drawn = this.paths.get(path);
    if (!drawn) {
      const bounds = subpathsBounds(subpaths);
      drawn = { id: this.paths.size, path, box: bounds && wholeRect(bounds) };
      this.paths.set(path, drawn);
    }
    this.drawn.set(shape, drawn);
    return drawn;
  }

  private write(object: number, { fontFamily, fontWeight, fontStyle }: Face, glyphs: Glyph[]): void {
    const { file } = this;
    glyphs.sort((a, b) => a.code - b.code);
    const procedures = glyphs.map(({ code, width, box, path }) => {
      const { x, y, w, h } = box ?? { x: 0, y: 0, w: 0, h: 0 };
      const metrics = [width, 0, x, y, x + w, y + h].join(' ');
      return `/${glyphName(code)} ${file.addStream('', `${metrics} d1\n${path && `${path}f`}`)} 0 R`;
    });
    const [first, last] = [glyphs[0].code, glyphs.at(-1)!.code];
    const widths = new Array<number>(last - first + 1).fill(0);
    for (const { code, width } of glyphs) widths[code - first] = width;
    const boxes = glyphs.flatMap(({ box }) => box ?? []);
    const low = Math.min(0, ...boxes.map(({ y }) => y));
    const high = Math.max(0, ...boxes.map(({ y, h }) => y + h));
    const left = Math.min(0, ...boxes.map(({ x }) => x));
    const right = Math.max(0, ...boxes.map(({ x, w }) => x + w));
    const isItalic = fontStyle === 'italic';
    const name = pdfName(faceName({ fontFamily, fontWeight, fontStyle }), 'Text');
    const descriptor = file.add(
      `<< /Type /FontDescriptor /FontName ${name} /FontFamily ${pdfTextString(fontFamily)}` +
        ` /FontWeight ${f(fontWeight || 400)} /Flags ${isItalic ? 68 : 4} /ItalicAngle ${isItalic ? -12 : 0}` +
        ` /FontBBox [${left} ${low} ${right} ${high}] /Ascent ${high} /Descent ${low} >>`,
    );
    const differences = glyphs.map(({ code }) => `${code} /${glyphName(code)}`).join(' ');
    file.set(
      object,
      `<< /Type /Font /Subtype /Type3 /Name ${name} /FontBBox [${left} ${low} ${right} ${high}]` +
        ` /FontMatrix [${1 / EM} 0 0 ${1 / EM} 0 0] /CharProcs << ${procedures.join(' ')} >> /Resources << >>` +
        ` /Encoding << /Type /Encoding /Differences [${differences}] >>` +
        ` /FirstChar ${first} /LastChar ${last} /Widths [${widths.join(' ')}]` +
        ` /FontDescriptor ${descriptor} 0 R /ToUnicode ${file.addStream('', unicodeMap(glyphs, 1))} 0 R >>`,
    );
  }
}

/** Returns a name for fonts whose own name isn't known. */
export const faceName = ({ fontFamily, fontWeight, fontStyle }: Face) =>
  `${fontFamily}-${faceStyleName(fontWeight || 400, fontStyle)}`.replace(/\s/g, '');

/**
 * Returns all codes except control characters. Letters take their own codes, other glyphs take codes from the
 * end.
 */
function codes(): number[] {
  return Array.from({ length: 256 - SPACE }, (_, i) => SPACE + i).filter(code => code !== 127);
}

/** Letters keep their names, since some programs use their widths to detect gaps between words. */
function glyphName(code: number): string {
  const character = String.fromCharCode(code);
  return /[a-z]/i.test(character) ? character : `g${code}`;
}

function wholeRect({ x, y, w, h }: Rect): Rect {
  const [left, top] = [Math.floor(x) - 1, Math.floor(y) - 1];
  return { x: left, y: top, w: Math.ceil(x + w) + 1 - left, h: Math.ceil(y + h) + 1 - top };
}

/** Returns the map from a font's codes to text. `bytes` is the length of a code. */
export function unicodeMap(glyphs: readonly { code: number; text: string }[], bytes: 1 | 2): string {
  const digits = 2 * bytes;
  const lines = glyphs
    .filter(({ text }) => text)
    .map(({ code, text }) => {
      const units = Array.from({ length: text.length }, (_, i) => hex(text.charCodeAt(i), 4));
      return `<${hex(code, digits)}> <${units.join('')}>`;
    });
  let maps = '';
  // A list may have at most 100 entries.
  for (let i = 0; i < lines.length; i += 100) {
    const part = lines.slice(i, i + 100);
    maps += `${part.length} beginbfchar\n${part.join('\n')}\nendbfchar\n`;
  }
  return (
    '/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n' +
    '/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n' +
    '/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n' +
    `1 begincodespacerange\n<${hex(0, digits)}> <${'F'.repeat(digits)}>\nendcodespacerange\n${maps}` +
    'endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend'
  );
}

function hex(value: number, digits: number): string {
  return value.toString(16).toUpperCase().padStart(digits, '0');
}
