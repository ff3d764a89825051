import type { DocumentView } from '../../../core/document/document-view';
import type { Rect } from '../../../core/geometry/types';
import { standardSecurity } from '../../../engines/pdf/objects/encryption';
import { newFileId, PdfFile } from '../../../engines/pdf/objects/pdf-file';
import { pdfTextString } from '../../../engines/pdf/objects/pdf-syntax';
import { needsStrongSecurity, strongSecurity } from '../../../engines/pdf/objects/strong-encryption';
import { xmpPacket } from '../../../engines/pdf/objects/xmp';
import { documentLanguage } from '../../document-language';
import { bakeForPdf, PdfFilePainter } from './pdf-file-painter';
import type { PdfWriterOptions } from './pdf-writer-options';
import { picturedLettersNote } from './pictured-letters';
import { PdfPages } from './write-page';

export interface WrittenPdf {
  bytes: Uint8Array<ArrayBuffer>;
  /** Unique sentences for the user. */
  warnings: string[];
}

const STANDARDS = {
  x1a: ' /GTS_PDFXVersion (PDF/X-1:2001) /GTS_PDFXConformance (PDF/X-1a:2001)',
  x4: ' /GTS_PDFXVersion (PDF/X-4)',
};
/** The registry for names of printing conditions. */
const REGISTRY = 'http://www.color.org';

/**
 * Writes a document as a PDF file with a page for each rectangle. Fonts, images and generated artwork have to
 * be loaded. The warnings tell what looks different in the file.
 */
export async function writePdfDocument(
  document: DocumentView,
  pages: readonly Rect[],
  options: PdfWriterOptions = {},
): Promise<WrittenPdf> {
  const doc = bakeForPdf(document);
  const file = new PdfFile(options);
  file.id = newFileId();
  let encrypt: number | null = null;
  if (options.security) {
    const { security } = options;
    const isStrong = needsStrongSecurity(security);
    if (isStrong) file.version = '1.7';
    const { key, dict } = isStrong
      ? strongSecurity(security)
      : standardSecurity({ ...security, id: file.id });
    encrypt = file.add(dict);
    file.security = { key };
  }
  const painter = new PdfFilePainter(doc, file, options);
  const root = file.alloc();
  const tree = file.alloc();
  const writer = new PdfPages(painter, tree);
  const kids: string[] = [];
  for (const page of pages) {
    options.onProgress?.(kids.length / pages.length);
    kids.push(`${await writer.write(page)} 0 R`);
  }
  painter.fonts.finish();
  file.set(tree, `<< /Type /Pages /Kids [${kids.join(' ')}] /Count ${kids.length} >>`);

  const now = new Date().toISOString();
  const info = documentInfo(document, options, now);
  const entries = [
    layersEntry([...writer.ocgs.values()]),
    intentEntry(painter, options),
    options.pdfx === 'x4' ? metadataEntry(file, info.title, now) : '',
  ];
  const language = documentLanguage(document);
  if (language) entries.push(` /Lang ${pdfTextString(language)}`);
  file.set(root, `<< /Type /Catalog /Pages ${tree} 0 R${entries.join('')} >>`);
  const bytes = await file.build({ root, info: file.add(info.body), encrypt });
  const letters = [...painter.picturedLetters];
  const warnings = [...painter.warnings, ...(letters.length ? [picturedLettersNote(letters)] : [])];
  return { bytes, warnings };
}

function layersEntry(groups: readonly number[]): string {
  if (!groups.length) return '';
  const refs = groups.map(group => `${group} 0 R`).join(' ');
  return ` /OCProperties << /OCGs [${refs}] /D << /Name (Layers) /Order [${refs}] /ON [${refs}] /OFF [] >> >>`;
}

/** Returns the entry for the printing condition. */
function intentEntry(painter: PdfFilePainter, { outputIntent }: PdfWriterOptions): string {
  const intent = typeof outputIntent === 'string' ? { name: outputIntent } : outputIntent;
  if (!intent?.name) return '';
  const name = pdfTextString(intent.name);
  const { bytes, n = 4 } = 'bytes' in intent ? intent : {};
  const condition = bytes
    ? ` /OutputConditionIdentifier (Custom) /OutputCondition ${name} /RegistryName (${REGISTRY})` +
      ` /DestOutputProfile ${painter.colors.iccStream(bytes, n)} 0 R`
    : ` /OutputConditionIdentifier ${name}`;
  return ` /OutputIntents [<< /Type /OutputIntent /S /GTS_PDFX${condition} /Info ${name} >>]`;
}

function metadataEntry(file: PdfFile, title: string, now: string): string {
  const packet = xmpPacket({
    title,
    version: 'PDF/X-4',
    date: `${now.slice(0, 19)}Z`,
    documentId: file.id!,
    instanceId: newFileId(),
  });
  const stream = file.addStream('/Type /Metadata /Subtype /XML', packet, { compress: false });
  return ` /Metadata ${stream} 0 R`;
}

/** Returns the document information. */
function documentInfo(
  { root }: DocumentView,
  options: PdfWriterOptions,
  now: string,
): { title: string; body: string } {
  const { info = {} } = root;
  const text = (value: string | string[] = '') => [value].flat().join('; ');
  const title = text(info.title) || options.title || (options.pdfx ? 'Untitled' : '');
  const values = {
    Title: title,
    Author: text(info.author),
    Subject: text(info.description),
    Keywords: text(info.keywords),
  };
  const entries = Object.entries(values)
    .filter(([, value]) => value)
    .map(([key, value]) => `/${key} ${pdfTextString(value)} `);
  const date = `(D:${now.slice(0, 19).replace(/\D/g, '')}Z)`;
  const trapped = options.outputIntent || options.pdfx ? ' /Trapped /False' : '';
  const standard = options.pdfx ? STANDARDS[options.pdfx] : '';
  const body =
    `<< ${entries.join('')}/Producer (Tessary) /Creator (Tessary) /CreationDate ${date} /ModDate ${date}` +
    `${trapped}${standard} >>`;
  return { title, body };
}
