import { CMap } from './cmap';
import { readPackedCMap } from './packed-cmap';

/** The URLs of predefined CMaps. The build copies the files. */
const FILES = import.meta.glob<string>('/node_modules/pdfjs-dist/cmaps/*.bcmap', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
});

/** Loads the data of a CMap; null for unknown names. Tests replace this function. */
export const cmapFiles = {
  async read(name: string): Promise<Uint8Array | null> {
    const url = FILES[`/node_modules/pdfjs-dist/cmaps/${name}.bcmap`];
    if (!url) return null;
    const response = await fetch(url);
    if (!response.ok) throw new Error(`The CMap ${name} could not be loaded.`);
    return new Uint8Array(await response.arrayBuffer());
  },
};

const loaded = new Map<string, CMap | null>([
  ['Identity-H', CMap.identity()],
  ['Identity-V', CMap.identity(true)],
]);

export const isCMapLoaded = (name: string): boolean => loaded.has(name);

/** Returns a CMap by its name; null if it is unknown or isn't loaded yet. */
export const namedCMap = (name: string): CMap | null => loaded.get(name) ?? null;

/** Loads predefined CMaps, and those on which they are based. If loading fails, the next call tries again. */
export async function loadCMaps(names: readonly string[]): Promise<void> {
  await Promise.all([...new Set(names)].filter(name => !loaded.has(name)).map(name => loadCMap(name, 0)));
}

async function loadCMap(name: string, depth: number): Promise<void> {
  const data = await cmapFiles.read(name);
  if (!data) {
    loaded.set(name, null);
    return;
  }
  const used: string[] = [];
  readPackedCMap(data, other => {
    used.push(other);
    return null;
  });
  for (const other of used) if (!loaded.has(other) && depth < 8) await loadCMap(other, depth + 1);
  loaded.set(name, readPackedCMap(data, namedCMap));
}
