import { byteText } from '../../../engines/pdf/objects/lexer';
import {
  dictOf,
  PdfDict,
  PdfName,
  type PdfResolver,
  PdfStream,
  type PdfValue,
} from '../../../engines/pdf/objects/values';
import { psBytes, psNameLiteral, psNumber, psStringLiteral } from './ps-syntax';

const DEEPEST = 20;

/** Entries about the compression of a stream in the PDF file, which don't apply to the program. */
const PACKING = new Set(['Length', 'Filter', 'DecodeParms']);

/** Converts a PDF value to PostScript. Functions and meshes that are streams include their data. */
export function pdfObjectToPs(given: PdfValue | undefined, pdf: PdfResolver, depth = 0): string {
  if (depth > DEEPEST) return 'null';
  const value = pdf.fetch(given);
  if (typeof value === 'number') return psNumber(value, 6);
  if (typeof value === 'boolean') return String(value);
  if (typeof value === 'string') return psStringLiteral(value);
  if (value instanceof PdfName) return psNameLiteral(value.name);
  if (Array.isArray(value)) return `[${value.map(each => pdfObjectToPs(each, pdf, depth + 1)).join(' ')}]`;
  const dict = dictOf(value);
  if (!dict) return 'null';
  const isStream = value instanceof PdfStream;
  const keys = dict.keys().filter(key => !isStream || !PACKING.has(key));
  const entries = keys.map(key => {
    const entry = dict.get(key);
    const text = key === 'ColorSpace' ? colorSpaceToPs(entry, pdf) : pdfObjectToPs(entry, pdf, depth + 1);
    return ` ${psNameLiteral(key)} ${text}`;
  });
  if (isStream) entries.push(` /DataSource ${psBytes(value.decoded)}`);
  return `<<${entries.join('')} >>`;
}

const BY_CHANNELS: Readonly<Record<number, string>> = { 1: '/DeviceGray', 3: '/DeviceRGB', 4: '/DeviceCMYK' };

/**
 * Converts a color space to PostScript. Drops profiles. Inks keep their plates, with a procedure for their
 * alternate color.
 */
export function colorSpaceToPs(given: PdfValue | undefined, pdf: PdfResolver): string {
  const value = pdf.fetch(given);
  if (value instanceof PdfName) return psNameLiteral(value.name);
  if (!Array.isArray(value)) return '/DeviceGray';
  const [family, first, second, third] = value.map(each => pdf.fetch(each));
  const name = family instanceof PdfName ? family.name : '';
  if (name === 'ICCBased') return BY_CHANNELS[dictOf(first)?.num('N', 3) ?? 3] ?? '/DeviceRGB';
  if (name === 'Separation' || name === 'DeviceN')
    return `[/${name} ${pdfObjectToPs(first, pdf)} ${colorSpaceToPs(second, pdf)} ${tintProcedure(third)}]`;
  if (name === 'Indexed')
    return `[/Indexed ${colorSpaceToPs(first, pdf)} ${pdfObjectToPs(second, pdf)} ${lookupString(third)}]`;
  return name === 'CalGray' ? '/DeviceGray' : '/DeviceRGB';
}

const lookupString = (table: PdfValue) =>
  psStringLiteral(table instanceof PdfStream ? byteText(table.decoded) : String(table ?? ''));

/**
 * Returns the procedure for the alternate color of an ink. Type 4 functions are procedures already; others
 * interpolate linearly between paper and full ink.
 */
export function tintProcedure(value: PdfValue): string {
  if (value instanceof PdfStream) return byteText(value.decoded);
  if (!(value instanceof PdfDict)) return '{}';
  const to = value.numbers('C1') ?? [1];
  const from = value.numbers('C0') ?? to.map(() => 0);
  const channels = to.map((end, i) => {
    const step = `${psNumber(end - from[i], 6)} mul ${psNumber(from[i], 6)} add`;
    return i < to.length - 1 ? `dup ${step} exch` : step;
  });
  return `{${channels.join(' ')}}`;
}
