import { joinBytes } from '../../../base/bytes';
import { PdfDocument } from '../../../engines/pdf/objects/pdf-document';
import { EPS_PROLOG } from './eps-prolog';
import { PdfToPostScript, type PostScriptTarget } from './pdf-to-postscript';
import { psNumber } from './ps-syntax';

export interface EpsOptions extends PostScriptTarget {
  title?: string;
}

export interface WrittenEps {
  text: string;
  /** Sentences for the user, each once. */
  warnings: string[];
  /** In points. */
  width: number;
  height: number;
}

/** The first page of a PDF file as an EPS file. */
export function pdfToEps(bytes: Uint8Array, options: EpsOptions = {}): WrittenEps {
  const pdf = new PdfDocument(bytes);
  const [page] = pdf.pages;
  const converter = new PdfToPostScript(pdf, options);
  converter.run(page.contents(), page.resources);
  const { x, y, w, h } = page.boxes.media;
  const unit = page.userUnit;
  const [width, height] = [w * unit, h * unit];
  const title = (options.title || 'Untitled').replace(/[\r\n()]/g, ' ');
  const text = [
    '%!PS-Adobe-3.0 EPSF-3.0',
    `%%BoundingBox: 0 0 ${Math.ceil(width)} ${Math.ceil(height)}`,
    `%%HiResBoundingBox: 0 0 ${psNumber(width)} ${psNumber(height)}`,
    '%%Creator: Tessary',
    `%%Title: (${title})`,
    `%%CreationDate: (${new Date().toISOString()})`,
    `%%LanguageLevel: ${converter.level}`,
    '%%DocumentData: Clean7Bit',
    '%%Pages: 1',
    '%%EndComments',
    '%%BeginProlog',
    ...EPS_PROLOG,
    '%%EndProlog',
    '%%BeginSetup',
    '%%EndSetup',
    '%%Page: 1 1',
    'save TQdict begin',
    ...(unit === 1 ? [] : [`${psNumber(unit)} dup scale`]),
    ...(x || y ? [`${psNumber(-x)} ${psNumber(-y)} translate`] : []),
    '/TQpage matrix currentmatrix def',
    ...converter.definitions,
    ...(converter.out.length ? converter.out : ['']),
    'end restore',
    'showpage',
    '%%Trailer',
    '%%EOF',
    '',
  ].join('\n');
  return { text: text.replace(/[^\t\n\r\x20-\x7e]/g, '?'), warnings: [...converter.warnings], width, height };
}

const HEADER = 30;

/** An EPS file with a picture for programs that don't read PostScript. */
export function dosEpsWithPreview(text: string, tiff?: Uint8Array | null): Uint8Array<ArrayBuffer> {
  const ps = new TextEncoder().encode(text);
  const header = new DataView(new ArrayBuffer(HEADER));
  header.setUint32(0, 0xc5d0d3c6);
  header.setUint32(4, HEADER, true);
  header.setUint32(8, ps.length, true);
  if (tiff) {
    header.setUint32(20, HEADER + ps.length, true);
    header.setUint32(24, tiff.length, true);
  }
  header.setUint16(28, 0xffff, true);
  return joinBytes([new Uint8Array(header.buffer), ps, ...(tiff ? [tiff] : [])]);
}
