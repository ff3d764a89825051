import { isFiniteNumber } from '../../base/numbers';

export const DOCUMENT_EXTENSION = '.tessary';
export const DOCUMENT_MIME = 'application/x-tessary';

const KNOWN_EXTENSION = /\.(?:tessary|svgz?|ai|eps[fi]?|ps|pdf|dxf|json|png|jpe?g|webp|gif|tiff?|bmp|psd)$/i;
/** Leaves room for an extension, a number, and " copy". */
const MAX_NAME_BYTES = 220;
const UNTITLED = /^Untitled-(\d+)(?:\.tessary)?$/i;

/** Returns the next "Untitled-N" after the counter and all given names of that form. */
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

/** Returns the extension in lower case with its dot, or an empty text. */
export function fileExtension(name: string): string {
  return /\.[^./\\]+$/.exec(name)?.[0].toLowerCase() ?? '';
}

/** Returns the file name without folders and extension. */
export function fileBaseName(path: string): string {
  const name = baseName(path);
  return name.slice(0, name.length - fileExtension(name).length) || name;
}

export function stripKnownExtension(name: string): string {
  return name.replace(KNOWN_EXTENSION, '');
}

/** Returns a name that is valid on every file system, with at most 120 characters. */
export function sanitizeFileName(name: string): string {
  return safeFileName(name, 'Untitled', 120);
}

/**
 * Replaces characters that are special to file systems or servers. At the start of the name they are removed,
 * since a dot would hide the file and command-line tools take a hyphen for an option. Returns the fallback if
 * nothing is left.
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

/** Cuts a name to `length` characters and to the limit of file systems, which is 255 bytes. */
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

/** Makes a name safe and replaces a known extension with this one. */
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
