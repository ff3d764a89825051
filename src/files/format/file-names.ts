import { isFiniteNumber } from '../../base/numbers';

export const DOCUMENT_EXTENSION = '.tessary';
export const DOCUMENT_MIME = 'application/x-tessary';

const KNOWN_EXTENSION = /\.(?:tessary|svgz?|ai|eps[fi]?|ps|pdf|dxf|json|png|jpe?g|webp|gif|tiff?|bmp|psd)$/i;
/** Leaves room for an extension, a number and " copy". */
const MAX_NAME_BYTES = 220;
const UNTITLED = /^Untitled-(\d+)(?:\.tessary)?$/i;

/** The next free "Untitled-N", after the counter and after every given name of that form. */
export function nextUntitledName(
  counter = 0,
  names: Iterable<string> = [],
): { name: string; counter: number } {
  let highest = isFiniteNumber(counter) ? counter : 0;
  for (const name of names) highest = Math.max(highest, Number(UNTITLED.exec(name)?.[1] ?? 0));
  return { name: `Untitled-${highest + 1}`, counter: highest + 1 };
}

export function baseName(path: string): string {
  return path.replace(/[/\\]+$/, '').replace(/^.*[/\\]/s, '');
}

export function parentPath(path: string): string {
  const slash = path.lastIndexOf('/');
  return slash > 0 ? path.slice(0, slash) : slash === 0 ? '/' : '';
}

export function joinPath(dir: string, name: string): string {
  return dir ? `${dir.replace(/\/+$/, '')}/${name.replace(/^\/+/, '')}` : name;
}

/** The last dot and what follows it in lower case, or nothing. */
export function fileExtension(name: string): string {
  return /\.[^./\\]+$/.exec(name)?.[0].toLowerCase() ?? '';
}

/** The name of a file without its folders and its last extension. */
export function stemOf(path: string): string {
  const name = baseName(path);
  return name.slice(0, name.length - fileExtension(name).length) || name;
}

export function stripKnownExtension(name: string): string {
  return name.replace(KNOWN_EXTENSION, '');
}

/** A name that every file system takes, at most 120 characters long. */
export function sanitizeFileName(name: string): string {
  return safeFileName(name, 'Untitled', 120);
}

/**
 * A name without characters that file systems or servers read in their own way. At the beginning nothing stands for them:
 * dots would hide the file, and a hyphen has command line tools take it for an option. With nothing left, the fallback.
 */
export function safeFileName(name: string | null | undefined, fallback = 'Untitled', length = 180): string {
  const safe = String(name ?? '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go.
    .replace(/^[\0-\x1f\\/:*?"<>|.\s]+/, '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go.
    .replace(/[\0-\x1f\\/:*?"<>|]+/g, '-')
    .replace(/\s+/g, ' ');
  return cutName(safe, length).trim() || fallback;
}

/** The longest start with at most `length` characters that disks take, too: they count bytes, up to 255. */
function cutName(name: string, length: number): string {
  const encoder = new TextEncoder();
  let bytes = 0;
  let cut = '';
  for (const character of name) {
    bytes += encoder.encode(character).length;
    if (cut.length + character.length > length || bytes > MAX_NAME_BYTES) break;
    cut += character;
  }
  return cut;
}

/** The safe name with exactly this extension in place of any known one. */
export function withExtension(name: string, extension = DOCUMENT_EXTENSION): string {
  const trimmed = name.trim();
  const stem = trimmed.toLowerCase().endsWith(extension.toLowerCase())
    ? trimmed.slice(0, -extension.length)
    : stripKnownExtension(trimmed);
  return sanitizeFileName(stem) + extension;
}

export function documentFileName(name: string | null | undefined): string {
  return withExtension(name || 'Untitled');
}
