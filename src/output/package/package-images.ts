/*
 * Collects picture files for a package, from the document's own assets and from paths that it
 * names. Both functions return entries, report lines and missing names, and share a set of taken
 * file names so that their files can lie in one folder. A picture that can't be read is reported
 * and skipped, and the rest go on. File types are judged by content before any stated type.
 */
import { formatBytes } from '../../base/format-bytes';
import { dataUrlToBytes, sniffMime } from '../../base/image-bytes';
import type { ZipEntry } from '../../base/zip';
import { type DocumentView, shownNodes } from '../../core/document/document-view';
import type { Asset, ImageNode } from '../../core/document/node';
import { fileBaseName, fileExtension, safeFileName } from '../../files/format/file-names';
import { type LinkSource, loadLinkedFile } from '../../pictures/links/linked-file';

const MIME_EXTENSIONS: Readonly<Record<string, string>> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/svg+xml': 'svg',
};

/**
 * A part of the package: its files, its lines in the report, and the names of files that could not be copied.
 */
export interface PackagePart {
  entries: ZipEntry[];
  lines: string[];
  missing: string[];
}

/** Collects all visible images of a document without duplicates. Adds their file names to `taken`. */
export function packageImages(doc: DocumentView, folder: string, taken: Set<string>): PackagePart {
  const part: PackagePart = { entries: [], lines: [], missing: [] };
  const seen = new Set<string>();
  for (const node of shownNodes(doc)) {
    // Duplicates are recognized by asset id, not by content. Equal bytes under two ids give two
    // files.
    if (node.type !== 'image' || seen.has(node.asset)) continue;
    seen.add(node.asset);
    const asset = doc.assets.get(node.asset);
    const stem = stemFor(node, asset);
    // External assets hold an address instead of data, so they are treated like absent ones.
    const content = asset && !asset.external ? dataUrlToBytes(asset.data) : null;
    if (!content) {
      const where = asset?.data && !asset.data.startsWith('data:') ? ` from ${asset.data}` : '';
      part.lines.push(`  ${stem}  (not copied: the document doesn't hold it${where})`);
      part.missing.push(stem);
      continue;
    }
    const { bytes } = content;
    // The content decides the extension, so a PNG named Logo.jpg is written as .png. Types outside
    // the table become .bin.
    const extension = MIME_EXTENSIONS[sniffMime(bytes) ?? asset?.mime ?? content.mime] ?? 'bin';
    const name = freeFileName(stem, extension, taken);
    const origin = node.link ? `linked from ${node.link.path || node.link.name}` : 'embedded';
    part.lines.push(`  ${name}  (${formatBytes(bytes.length)}, ${origin})`);
    part.entries.push({ name: `${folder}/${name}`, data: bytes });
  }
  return part;
}

/** Copies the files at the given paths, and returns their new places. URLs are skipped. */
export async function packageNamedPictures(
  paths: Iterable<string>,
  { folder, source, taken, signal }: NamedFiles,
): Promise<PackagePart & { places: Map<string, string> }> {
  const part: PackagePart = { entries: [], lines: [], missing: [] };
  const places = new Map<string, string>();
  for (const path of paths) {
    // Empty paths are skipped along with URLs, without a report line or a missing name.
    if (!path || /^(?:https?|data|blob):/i.test(path)) continue;
    signal?.throwIfAborted();
    // A failed load counts as a file not found, so that one bad path doesn't end the packaging.
    // Cancellation is checked outside this catch and does end it.
    const file = await loadLinkedFile(source, path).catch(() => null);
    if (!file) {
      part.lines.push(`  ${path}  (not copied: it can't be found)`);
      part.missing.push(path);
      continue;
    }
    const data = new Uint8Array(await file.arrayBuffer());
    // The path's own extension is used if the type isn't in the table. The || is needed because a
    // path without an extension yields an empty string, which ?? would keep.
    const extension =
      MIME_EXTENSIONS[sniffMime(data) ?? file.type] ?? (fileExtension(path).slice(1) || 'bin');
    const name = freeFileName(safeFileName(fileBaseName(path)), extension, taken);
    part.lines.push(`  ${name}  (${formatBytes(data.length)}, named as ${path})`);
    part.entries.push({ name: `${folder}/${name}`, data });
    // Maps to the bare file name. The caller adds the Links folder where one is used.
    places.set(path, name);
  }
  return { ...part, places };
}

export interface NamedFiles {
  folder: string;
  source: LinkSource;
  /** File names already used in the folder. */
  taken: Set<string>;
  signal?: AbortSignal;
}

/**
 * Prefers the link's name, then the asset's, then the id. The id also serves as the fallback for
 * safeFileName.
 */
function stemFor({ link, asset: id }: ImageNode, asset: Asset | undefined): string {
  return safeFileName(fileBaseName(link?.name || asset?.name || id), safeFileName(id));
}

/** Ignores case, as some file systems do. */
function freeFileName(stem: string, extension: string, taken: Set<string>): string {
  // With logo.png taken, Logo.png becomes Logo-2.png: the comparison is in lower case, but the
  // name keeps its capitals.
  let name = `${stem}.${extension}`;
  for (let i = 2; taken.has(name.toLowerCase()); i++) name = `${stem}-${i}.${extension}`;
  taken.add(name.toLowerCase());
  return name;
}
