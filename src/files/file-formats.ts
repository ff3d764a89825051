import type { App } from '../shell/app/app';
import { DOCUMENT_EXTENSION, DOCUMENT_MIME, fileExtension } from './format/file-names';
import { isGzip } from './format/read-document';
import type { ImportedDocument } from './imported-document';
import type { PickerFileType } from './local-pickers';

/** A file format and what the program can do with it. */
export interface FileFormat {
  /** The name shown to users. */
  name: string;
  /** The group in the system's Open dialog. */
  group: string;
  /** MIME types with their extensions, the most common type first. */
  types: Readonly<Record<string, readonly string[]>>;
  /** Whether a file that starts with these bytes may have this format. */
  begins?(start: Uint8Array): boolean;
  /** Converts a file to a document. Returns null if the user cancels. */
  open?(app: App, bytes: Uint8Array, fileName: string): Promise<ImportedDocument | null>;
  /** Advice to the user if the program can't open this format. */
  instead?: string;
}

/** The program's own format, which `FileService` reads itself. */
export const DOCUMENT: FileFormat = {
  name: 'Tessary',
  group: 'Tessary and SVG files',
  types: { [DOCUMENT_MIME]: [DOCUMENT_EXTENSION] },
  begins: start => isGzip(start) || /^\s*\{/.test(new TextDecoder().decode(start)),
};

/** All formats. When several match a file, the first one is used. */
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

/** Number of bytes at the start of a file that are enough to recognize its format. */
const START = 2048;

export const extensionsOf = ({ types }: FileFormat): string[] => Object.values(types).flat();

/**
 * Detects the format of a file by its first bytes, then by its extension, then by its MIME type. Returns null
 * if it is unknown.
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

/** Detects the format of a file that hasn't been read yet. */
export async function formatOfFile(file: File): Promise<FileFormat | null> {
  // Read errors are reported later, when the whole file is read.
  const start = await file
    .slice(0, START)
    .arrayBuffer()
    .catch(() => null);
  return formatOf(file, start ? new Uint8Array(start) : undefined);
}

export const canOpen = (format: FileFormat | null): boolean => format === DOCUMENT || !!format?.open;

/** The extensions of all formats that can be opened, with the dot. */
export const openExtensions = (): string[] => fileFormats.filter(canOpen).flatMap(extensionsOf);

/** The same formats for the browser's file picker. */
export function openTypes(): PickerFileType[] {
  const formats = fileFormats.filter(canOpen);
  return [...new Set(formats.map(({ group }) => group))].map(description => {
    const types = formats.filter(({ group }) => group === description).map(format => format.types);
    return { description, accept: Object.assign({}, ...types) };
  });
}
