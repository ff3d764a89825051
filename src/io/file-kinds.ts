/** What a file is, by its name and type. */
export type FileKind = 'document' | 'svg' | 'pdf' | 'eps' | 'dxf' | 'image';

const IMAGE_FILE_PATTERN = /\.(png|jpe?g|webp|gif|tiff?|bmp|dib|psd|psb)$/i;

/** Tried in this order: a document stays one whatever type its file claims. */
const KINDS: readonly [kind: FileKind, name: RegExp, types: readonly string[]][] = [
  ['document', /\.tessary$/i, ['application/x-tessary']],
  ['svg', /\.svgz?$/i, ['image/svg+xml']],
  ['pdf', /\.(pdf|ai)$/i, ['application/pdf']],
  ['eps', /\.(epsf?|epsi|ps)$/i, ['application/postscript']],
  ['dxf', /\.dxf$/i, ['image/vnd.dxf', 'application/dxf']],
  [
    'image',
    IMAGE_FILE_PATTERN,
    [
      ...['image/png', 'image/jpeg', 'image/webp', 'image/gif', 'image/tiff', 'image/bmp', 'image/x-ms-bmp'],
      'image/vnd.adobe.photoshop',
    ],
  ],
];

/** The kind of a file; null for one that the program can do nothing with. */
export function fileKindOf({ name, type }: { name: string; type: string }): FileKind | null {
  const mime = type.toLowerCase();
  return KINDS.find(([, pattern, types]) => pattern.test(name) || types.includes(mime))?.[0] ?? null;
}
