import type { ZipEntry } from '../../base/zip';
import type { Editor } from '../../core/editor/editor';
import { documentBytesWithThumbnail } from '../../files/document-bytes';
import { safeFileName, stripKnownExtension } from '../../files/format/file-names';
import { packageFonts } from './package-fonts';
import { packageImages } from './package-images';

export interface PackageOptions {
  /** The folder's name; by default that of the document. */
  folder: string;
  copyLinks: boolean;
  linksFolder: boolean;
  includeFonts: boolean;
  report: boolean;
}

/** All that somebody elsewhere needs to open a document as it is here. */
export interface PackagedDocument {
  entries: ZipEntry[];
  /** The folder in which all of them lie. */
  base: string;
  report: string;
  /** Names of what couldn't be copied. */
  missing: string[];
}

/** A document's name may come from somebody else, so it is made one that can't lead out of its folder. */
export function packageName({ name }: Pick<Editor, 'name'>): string {
  return safeFileName(stripKnownExtension(name));
}

export async function packageDocument(
  editor: Editor,
  options: Partial<PackageOptions> = {},
): Promise<PackagedDocument> {
  const { copyLinks = true, linksFolder = true, includeFonts = true, report: reports = true } = options;
  const { doc } = editor;
  const name = packageName(editor);
  const base = safeFileName(options.folder, name);
  // The work goes on meanwhile: document, pictures and fonts are those of this moment.
  const writing = documentBytesWithThumbnail(doc);
  const images = packageImages(doc, linksFolder ? `${base}/Links` : base);
  const fonts = await packageFonts(doc, { folder: `${base}/Fonts`, copies: includeFonts });
  const { root } = doc;
  const report = [
    `Package report for ${base}`,
    `Created ${new Date().toLocaleString()} by Tessary`,
    '',
    `Artboards: ${doc.artboards.length}`,
    `Color mode: ${root.colorMode || 'RGB'}`,
    ...section('Images', images.lines),
    ...section('Fonts', fonts.lines),
    '',
  ].join('\n');
  const { bytes } = await writing;
  const entries: ZipEntry[] = [
    { name: `${base}/${name}.tessary`, data: bytes },
    ...(copyLinks ? images.entries : []),
    ...fonts.entries,
    ...(reports ? [{ name: `${base}/Report.txt`, data: report }] : []),
  ];
  return { entries, base, report, missing: [...images.missing, ...fonts.missing] };
}

function section(title: string, lines: readonly string[]): string[] {
  return ['', `${title} (${lines.length}):`, ...(lines.length ? lines : ['  None'])];
}
