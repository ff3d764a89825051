import type { App } from '../shell/app/app';
import { DOCUMENT_EXTENSION, DOCUMENT_MIME, fileExtension } from './format/file-names';
import { isGzip } from './format/read-document';
import type { ImportedDocument } from './imported-document';
import type { PickerFileType } from './local-pickers';

/** What the program knows of one format of files, and what it does with these. */
export interface FileFormat {
  /** What people call it. */
  name: string;
  /** The line of the system's Open dialogs that has it. */
  group: string;
  /** Its types, the usual one first, each with the extensions that go with it. */
  types: Readonly<Record<string, readonly string[]>>;
  /** Whether a file of this format may start with these bytes. */
  begins?(start: Uint8Array): boolean;
  /** Makes a document of a file; null when the user cancelled. */
  open?(app: App, bytes: Uint8Array, fileName: string): Promise<ImportedDocument | null>;
  /** What people can do with a file that the program doesn't read. */
  instead?: string;
}

/** The program's own documents, which `FileService` reads by itself. */
export const DOCUMENT: FileFormat = {
  name: 'Tessary',
  group: 'Tessary and SVG files',
  types: { [DOCUMENT_MIME]: [DOCUMENT_EXTENSION] },
  begins: start => isGzip(start) || /^\s*\{/.test(new TextDecoder().decode(start)),
};

/** All formats; what can't tell a file by its name is asked in this order. */
export const fileFormats: FileFormat[] = [
  DOCUMENT,
  {
    name: 'HEIC',
    group: 'Images',
    types: { 'image/heic': ['.heic'], 'image/heif': ['.heif'] },
    instead: 'Send or save the photo as JPEG, and take that.',
  },
  {
    name: 'CSV',
    group: 'Tables',
    types: { 'text/csv': ['.csv'] },
    instead: 'For a table, choose "Import Data Sets (CSV)..." in the Variables panel.',
  },
  {
    name: 'Text',
    group: 'Texts',
    types: {
      'text/plain': ['.txt'],
      'application/rtf': ['.rtf'],
      'application/msword': ['.doc'],
      'application/vnd.openxmlformats-officedocument.wordprocessingml.document': ['.docx'],
      'application/vnd.oasis.opendocument.text': ['.odt'],
    },
    instead: 'Open it where it was written, copy the words there, and paste them here.',
  },
  {
    name: 'Pages',
    group: 'Pages and slides',
    types: {
      'application/x-mspublisher': ['.pub'],
      'application/vnd.ms-powerpoint': ['.ppt'],
      'application/vnd.openxmlformats-officedocument.presentationml.presentation': ['.pptx'],
      'application/vnd.oasis.opendocument.presentation': ['.odp'],
    },
    instead: 'Save it as PDF where it was made, and take that.',
  },
  {
    name: 'ZIP',
    group: 'Archives',
    types: { 'application/zip': ['.zip'], 'application/x-zip-compressed': [] },
    instead: 'Unpack it first, and take the file in it.',
  },
];

/** So many bytes tell what a file is. */
const START = 2048;

export const extensionsOf = ({ types }: FileFormat): string[] => Object.values(types).flat();

/**
 * The format of a file: what its first bytes say comes before its name, and that before the type that it claims. Null
 * for one that nobody knows.
 */
export function formatOf(
  { name, type = '' }: { name: string; type?: string },
  bytes?: Uint8Array,
): FileFormat | null {
  const extension = fileExtension(name);
  const named = fileFormats.find(format => extensionsOf(format).includes(extension));
  const start = bytes?.subarray(0, START);
  const begins = (format: FileFormat) => !!start && !!format.begins?.(start);
  if (named && begins(named)) return named;
  const isClaimed = ({ types }: FileFormat) => Object.hasOwn(types, type.toLowerCase());
  return fileFormats.find(begins) ?? named ?? fileFormats.find(isClaimed) ?? null;
}

/** The same for a file that nobody has read yet. */
export async function formatOfFile(file: File): Promise<FileFormat | null> {
  // Whoever reads it all tells what is wrong with it.
  const start = await file
    .slice(0, START)
    .arrayBuffer()
    .catch(() => null);
  return formatOf(file, start ? new Uint8Array(start) : undefined);
}

export const canOpen = (format: FileFormat | null): boolean => format === DOCUMENT || !!format?.open;

/** The extensions of all that opens, with their dot. */
export const openExtensions = (): string[] => fileFormats.filter(canOpen).flatMap(extensionsOf);

/** The same for the browser's own picker. */
export function openTypes(): PickerFileType[] {
  const formats = fileFormats.filter(canOpen);
  return [...new Set(formats.map(({ group }) => group))].map(description => {
    const types = formats.filter(({ group }) => group === description).map(format => format.types);
    return { description, accept: Object.assign({}, ...types) };
  });
}
