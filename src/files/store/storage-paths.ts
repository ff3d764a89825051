/**
 * Converts a path to an absolute one without double or trailing slashes. Relative paths start at `home`.
 * Throws if the path is outside `limit`.
 */
export function resolveStoragePath(path: unknown, home: string, limit = home): string {
  if (
    typeof path !== 'string' ||
    path.length > 1200 ||
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is refused.
    /[\\\0-\x1f]/.test(path) ||
    path.split('/').includes('..') ||
    /^[a-z]+:/i.test(path)
  )
    throw new Error('Invalid local path');
  const full = (path.startsWith('/') ? path : `${home}/${path}`).replace(/\/+/g, '/').replace(/\/$/, '');
  if (full !== limit && !full.startsWith(`${limit}/`)) throw new Error('Outside application storage');
  return full;
}

/** Whether this is a valid name for a file or folder. */
export function isEntryName(name: unknown): name is string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is refused.
  return typeof name === 'string' && /^[^/\\\0-\x1f]{1,240}$/.test(name) && name !== '.' && name !== '..';
}

/** Adds a number before the extension: "Plan (2).svg". */
export function numberedPath(path: string, number: number): string {
  const dot = path.lastIndexOf('.');
  const end = dot > path.lastIndexOf('/') ? dot : path.length;
  return `${path.slice(0, end)} (${number})${path.slice(end)}`;
}
