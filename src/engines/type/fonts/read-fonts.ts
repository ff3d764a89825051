import { faceFile } from './font-collection';
import type { LetterSet } from './letter-sets';
import {
  announceFaces,
  type FaceWish,
  fontFaceKey,
  hasItsFile,
  loadFaceFile,
  type ServingFace,
  servingFile,
} from './load-fonts';
import type { ParsedFont } from './parsed-font';

/** Parses the outlines and tables of a font file. */
export async function parseFontBytes(bytes: ArrayBuffer): Promise<ParsedFont> {
  const { parse } = await import('opentype.js');
  // Parses glyphs on demand. Tens of thousands of ideographs would block the page for seconds.
  const font = parse(bytes, { lowMemory: true });
  // The parser's own value only counts glyphs that are already parsed.
  Object.defineProperty(font.glyphs, 'length', { get: () => font.numGlyphs, set: () => {} });
  // The parser uses the kerning of the default script, but some fonts only have one for Latin.
  const pairs = font.position.getKerningTables('latn');
  if (pairs?.length) font.position.defaultKerningTables = pairs;
  return font;
}

/** Reads faces and caches the results. Files with additional characters are separate fonts. */
export interface FaceReader<T> {
  /** Returns null if the face has no readable file. */
  load(style: FaceWish, letters?: LetterSet | null): Promise<T | null>;
  /** Returns the result if it is already available, else undefined. Never starts loading. */
  loaded(style: FaceWish, letters?: LetterSet | null): T | null | undefined;
}

/** Creates a reader that reads each face once. A file may contain all weights of a family. */
export function faceReader<T>(read: (bytes: ArrayBuffer, weight: number) => Promise<T>): FaceReader<T> {
  const reads = new Map<string, Promise<T | null>>();
  const done = new Map<string, T | null>();
  return {
    async load(style, letters = null) {
      const serving = servingFile(style, letters);
      if (!serving) return null;
      const { key } = serving;
      let reading = reads.get(key);
      if (!reading) {
        reading = readFile(serving, letters, read).then(font => {
          done.set(key, font);
          return font;
        });
        reads.set(key, reading);
      }
      return reading;
    },
    loaded(style, letters = null) {
      const serving = servingFile(style, letters);
      return serving && done.get(serving.key);
    },
  };
}

async function readFile<T>(
  { family, face }: ServingFace,
  letters: LetterSet | null,
  read: (bytes: ArrayBuffer, weight: number) => Promise<T>,
): Promise<T | null> {
  try {
    if (!(await hasItsFile(face))) return null;
    const bytes =
      face.data && !letters
        ? await faceFile(await face.data.blob(), face.data.postscriptName)
        : (await loadFaceFile(family, face, letters)).bytes;
    return bytes && (await read(bytes, face.weight));
  } catch (error) {
    console.warn(`Cannot read outlines of ${family.family}`, error);
    return null;
  }
}

const parsedFonts = faceReader(parseFontBytes);
const awaited = new Set<string>();

/** Returns the parsed font for a style, or null if it has no readable file. */
export const loadParsedFont = parsedFonts.load;

/**
 * Returns the parsed font if it is available, else starts parsing it. Text is laid out again when that is
 * done.
 */
export function parsedFontFor(style: FaceWish): ParsedFont | null {
  const key = fontFaceKey(style);
  if (key === null) return null;
  const font = parsedFonts.loaded(style);
  if (font === undefined && !awaited.has(key)) {
    awaited.add(key);
    loadParsedFont(style).then(loaded => {
      if (loaded) announceFaces();
    });
  }
  return font ?? null;
}
