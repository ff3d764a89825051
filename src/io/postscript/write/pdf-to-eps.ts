import { decompress } from '../../../base/compression';
import type { WorkControls } from '../../../base/long-work';
import { runInSlices, timeSlices } from '../../../base/time-slices';
import { PdfDocument } from '../../../engines/pdf/objects/pdf-document';
import { type DecodedStream, streamFilters } from '../../../engines/pdf/objects/stream-filters';
import type { PdfStream } from '../../../engines/pdf/objects/values';
import { EPS_PROLOG } from './eps-prolog';
import { PdfToPostScript, type PostScriptTarget } from './pdf-to-postscript';
import { psNumber } from './ps-syntax';
import { imageLines } from './write-images';

export interface EpsOptions extends PostScriptTarget {
  title?: string;
}

export interface WrittenEps {
  text: string;
  /** Unique sentences for the user. */
  warnings: string[];
  /** In points. */
  width: number;
  height: number;
}

/** Converts the first page of a PDF file to an EPS file, without blocking the browser. */
export async function pdfToEps(
  bytes: Uint8Array,
  { signal, onProgress, ...options }: EpsOptions & WorkControls = {},
): Promise<WrittenEps> {
  const rest = timeSlices();
  const pause = () => {
    signal?.throwIfAborted();
    return rest();
  };
  const pdf = new PdfDocument(bytes);
  const [page] = pdf.pages;
  const converter = new PdfToPostScript(pdf, options);
  await runInSlices(converter.steps(page.contents(), page.resources), pause);
  const program: string[] = [];
  let written = 0;
  const uses = new Map<PdfStream, number>();
  for (const { stream } of converter.pictures) uses.set(stream, (uses.get(stream) ?? 0) + 1);
  const drawn = new Map<PdfStream, { fill: string; lines: string[] }>();
  for (const [i, { at, stream, fill }] of converter.pictures.entries()) {
    onProgress?.(i / converter.pictures.length);
    if (at > written) program.push(cleanText(converter.out.slice(written, at)));
    written = at;
    const before = drawn.get(stream);
    let lines = before?.fill === fill ? before.lines : null;
    if (!lines) {
      const decoded = await unpacked(stream);
      // Write the data of repeated pictures only once. Level 2 devices don't have the memory for that.
      converter.isRepeated = converter.level > 2 && uses.get(stream)! > 1;
      lines = await runInSlices(imageLines(converter, stream, fill, decoded), pause);
      if (converter.isRepeated) drawn.set(stream, { fill, lines });
    }
    for (const line of lines) program.push(line);
  }
  if (written < converter.out.length || !program.length)
    program.push(cleanText(converter.out.slice(written)));
  const { x, y, w, h } = page.boxes.media;
  const unit = page.userUnit;
  const [width, height] = [w * unit, h * unit];
  const title = (options.title || 'Untitled').replace(/[\r\n()]/g, ' ');
  const head = [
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
  ];
  const end = ['end restore', 'showpage', '%%Trailer', '%%EOF', ''];
  const text = [cleanText(head), ...program, ...end].join('\n');
  return { text, warnings: [...converter.warnings], width, height };
}

const cleanText = (lines: readonly string[]) => lines.join('\n').replace(/[^\t\n\r\x20-\x7e]/g, '?');

/** Decompresses a picture asynchronously. Returns undefined if it is compressed in another way. */
async function unpacked({ dict, raw }: PdfStream): Promise<DecodedStream | undefined> {
  const [filter, ...others] = streamFilters(dict);
  if (filter?.name !== 'FlateDecode' || filter.parms || others.length) return undefined;
  const bytes = await decompress(raw, 'deflate').catch(() => null);
  return bytes ? { bytes, image: null, parms: null } : undefined;
}

const HEADER = 30;

/**
 * Returns the parts of an EPS file with a preview for programs that can't read PostScript. `text` must be
 * ASCII.
 */
export function dosEpsWithPreview(text: string, tiff: Uint8Array): BlobPart[] {
  const header = new DataView(new ArrayBuffer(HEADER));
  header.setUint32(0, 0xc5d0d3c6);
  header.setUint32(4, HEADER, true);
  header.setUint32(8, text.length, true);
  header.setUint32(20, HEADER + text.length, true);
  header.setUint32(24, tiff.length, true);
  header.setUint16(28, 0xffff, true);
  return [header, text, tiff as Uint8Array<ArrayBuffer>];
}
