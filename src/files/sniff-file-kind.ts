/*
 * The extension decides first, and content is examined only when the name settles nothing, so a
 * misnamed file is taken at its name.
 */
import { fileExtension } from './format/file-names';
import { isGzip } from './format/read-document';

export type FileKind = 'native' | 'svg' | 'unknown';

/** What a file is, by its name and its first bytes. */
export function sniffFileKind(name: string, start: Uint8Array): FileKind {
  const extension = fileExtension(name);
  if (extension === '.tessary') return 'native';
  if (extension === '.svg' || extension === '.svgz') return 'svg';
  if (isGzip(start)) return 'native';
  const text = new TextDecoder().decode(start.subarray(0, 256)).trimStart();
  if (text.startsWith('{')) return 'native';
  // An XML declaration is enough, since a long prolog can push the svg tag past the first 256
  // bytes.
  if (text.startsWith('<') && (/<svg[\s>]/i.test(text) || text.startsWith('<?xml'))) return 'svg';
  return 'unknown';
}
