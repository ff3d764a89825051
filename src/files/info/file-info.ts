/** Metadata of a document. It is saved with the document and written to formats that support it. */
export interface FileInfo {
  title?: string;
  author?: string[];
  authorTitle?: string;
  description?: string;
  /** "1" to "5". */
  rating?: string;
  descriptionWriter?: string;
  keywords?: string[];
  copyrightStatus?: 'copyrighted' | 'public';
  copyright?: string;
  copyrightUrl?: string;
  /** When the metadata was created, in milliseconds since 1970. Not the time of the document. */
  created?: number;
  modified?: number;
}

declare module '../../core/document/node' {
  interface RootRecord {
    info?: FileInfo;
  }
}

/** The fields that users can edit. */
export type FileInfoKey = Exclude<keyof FileInfo, 'created' | 'modified'>;

/** Separators in lists. Authors aren't split at commas, since names and companies may contain some. */
const SEPARATORS: Partial<Record<FileInfoKey, RegExp>> = { author: /[;\n]/, keywords: /[;,\n]/ };

const KEYS: readonly FileInfoKey[] = [
  ...(['title', 'author', 'authorTitle', 'description', 'rating', 'descriptionWriter'] as const),
  ...(['keywords', 'copyrightStatus', 'copyright', 'copyrightUrl'] as const),
];

/** Splits a list and drops empty entries. */
function splitInfoList(text: string, separator: RegExp): string[] {
  return text
    .split(separator)
    .map(piece => piece.trim())
    .filter(Boolean);
}

/** Creates metadata from texts, which were typed or come from a file of another format. */
export function fileInfoOf(values: Partial<Record<FileInfoKey, string>>): FileInfo {
  const info: Record<string, unknown> = {};
  for (const key of KEYS) {
    const text = values[key]?.trim() ?? '';
    const separator = SEPARATORS[key];
    const value = separator ? splitInfoList(text, separator) : text;
    if (value.length) info[key] = value;
  }
  if (info.copyrightStatus === 'unknown') delete info.copyrightStatus;
  if (info.copyrightUrl && !/^https?:\/\//i.test(String(info.copyrightUrl)))
    info.copyrightUrl = `https://${info.copyrightUrl}`;
  return info;
}

/** Creates the metadata to save from the values of a form. */
export function normalizeFileInfo(
  values: Partial<Record<FileInfoKey, string>>,
  previous?: FileInfo,
  now = Date.now(),
): FileInfo {
  return { ...fileInfoOf(values), created: previous?.created ?? now, modified: now };
}

/** Returns the valid fields of untrusted metadata, or undefined. */
export function soundFileInfo(value: unknown): FileInfo | undefined {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return undefined;
  const isText = (each: unknown) => typeof each === 'string';
  const entries = Object.entries(value);
  const sound = entries.filter(([key, member]) => {
    if (key === 'created' || key === 'modified') return Number.isFinite(member);
    if (SEPARATORS[key as FileInfoKey]) return Array.isArray(member) && member.every(isText);
    return KEYS.includes(key as FileInfoKey) && isText(member);
  });
  return sound.length === entries.length ? (value as FileInfo) : Object.fromEntries(sound);
}
