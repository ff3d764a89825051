import type { ZipEntry } from '../../base/zip';
import { mapRecords } from '../../core/document/named-records';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { safeFileName, stripKnownExtension } from '../../files/format/file-names';
import { serializeDocument } from '../../files/format/write-document';
import { renderThumbnail } from '../../files/render-thumbnail';
import { linkSourceOf } from '../../pictures/links/linked-file';
import type { App } from '../../shell/app/app';
import { namedPictures } from './named-pictures';
import { packageFonts } from './package-fonts';
import { packageImages, packageNamedPictures } from './package-images';

export interface PackageOptions {
  /** The folder name. Defaults to the document's name. */
  folder: string;
  copyLinks: boolean;
  linksFolder: boolean;
  includeFonts: boolean;
  report: boolean;
}

/** The files needed to open a document on another machine. */
export interface PackagedDocument {
  entries: ZipEntry[];
  /** The folder that contains all entries. */
  base: string;
  report: string;
  /** Names of files that could not be copied. */
  missing: string[];
}

/** Returns a safe folder name. Document names may come from others and must not lead out of the folder. */
export function packageName({ name }: Pick<Editor, 'name'>): string {
  return safeFileName(stripKnownExtension(name));
}

export async function packageDocument(
  app: App,
  editor: Editor,
  options: Partial<PackageOptions> = {},
  signal?: AbortSignal,
): Promise<PackagedDocument> {
  const { copyLinks = true, linksFolder = true, includeFonts = true, report: hasReport = true } = options;
  const { doc } = editor;
  const name = packageName(editor);
  const base = safeFileName(options.folder, name);
  // Takes a snapshot, since the user can keep editing meanwhile.
  const state = doc.beginSave();
  doc.endSave(state);
  const taken = new Set<string>();
  const folder = linksFolder ? `${base}/Links` : base;
  const images = packageImages(doc, folder, taken);
  const paths = copyLinks ? new Set(namedPictures.flatMap(kind => [...kind.paths(doc)])) : [];
  const named = await packageNamedPictures(paths, {
    folder,
    source: linkSourceOf(app, editor),
    taken,
    signal,
  });
  const places = new Map(
    [...named.places].map(([path, name]) => [path, linksFolder ? `Links/${name}` : name]),
  );
  const fonts = await packageFonts(doc, { folder: `${base}/Fonts`, copies: includeFonts });
  const { root } = doc;
  const report = [
    `Package report for ${base}`,
    `Created ${new Date().toLocaleString()} by Tessary`,
    '',
    `Artboards: ${doc.artboards.length}`,
    `Color mode: ${root.colorMode || 'RGB'}`,
    ...section('Images', [...images.lines, ...named.lines]),
    ...section('Fonts', fonts.lines),
    '',
  ].join('\n');
  const relinked = (node: Node): Node =>
    node.type === 'root' && places.size
      ? namedPictures.reduce((record, kind) => kind.moved(record, places), node)
      : node;
  const thumbnail = await renderThumbnail(doc, { size: 192 });
  const bytes = await serializeDocument(
    { ...state, nodes: withoutLinks(state.nodes).map(relinked) },
    { thumbnail },
  );
  const entries: ZipEntry[] = [
    { name: `${base}/${name}.tessary`, data: bytes },
    ...(copyLinks ? [...images.entries, ...named.entries] : []),
    ...fonts.entries,
    ...(hasReport ? [{ name: `${base}/Report.txt`, data: report }] : []),
  ];
  return { entries, base, report, missing: [...images.missing, ...named.missing, ...fonts.missing] };
}

function section(title: string, lines: readonly string[]): string[] {
  return ['', `${title} (${lines.length}):`, ...(lines.length ? lines : ['  None'])];
}

/** Removes the links of images. They are local paths, where another machine may have a different file. */
function withoutLinks<T>(nodes: T): T {
  return mapRecords(nodes, record => {
    if (!('link' in record) || (record as { type?: unknown }).type !== 'image') return record;
    const { link: _, ...embedded } = record;
    return embedded;
  });
}
