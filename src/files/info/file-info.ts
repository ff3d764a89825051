/** What a document says about itself: saved with it, and written into files that hold such records. */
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
  /** Of the record, not of the document; milliseconds since 1970. */
  created?: number;
  modified?: number;
}

declare module '../../core/document/node' {
  interface RootRecord {
    info?: FileInfo;
  }
}

/** The members that people fill in, as the texts of a form. */
export type FileInfoKey = Exclude<keyof FileInfo, 'created' | 'modified'>;

/** How people part what there are several of. Names and companies have commas in them. */
const SEPARATORS: Partial<Record<FileInfoKey, RegExp>> = { author: /[;\n]/, keywords: /[;,\n]/ };

const KEYS: readonly FileInfoKey[] = [
  ...(['title', 'author', 'authorTitle', 'description', 'rating', 'descriptionWriter'] as const),
  ...(['keywords', 'copyrightStatus', 'copyright', 'copyrightUrl'] as const),
];

/** The pieces of a list of texts, without empty ones. */
function splitInfoList(text: string, separator: RegExp): string[] {
  return text
    .split(separator)
    .map(piece => piece.trim())
    .filter(Boolean);
}

/** The record that some texts make, be they typed or from a file of another format. */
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

/** The record to store for what a form holds. */
export function normalizeFileInfo(
  values: Partial<Record<FileInfoKey, string>>,
  previous?: FileInfo,
  now = Date.now(),
): FileInfo {
  return { ...fileInfoOf(values), created: previous?.created ?? now, modified: now };
}

/** What of a value from a file can be such a record. */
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
