import { Emitter } from '../../../base/emitter';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { SYMBOL_FAMILY } from '../layout/font-meter';
import { resetTextCaches } from '../layout/hooks';
import {
  canListLocalFonts,
  type FontFace,
  type FontFamily,
  findFontFamily,
  matchFace,
  queryLocalFontFamilies,
} from './catalog';
import { faceFile, isItalicFile } from './font-collection';
import { LETTER_SETS, LETTERS_OF_ALL, type LetterSet, letterSetOf, SYMBOL_RANGES } from './letter-sets';
import type { ParsedFont } from './parsed-font';

export const fontEvents = new Emitter<{
  /** Faces became available, and what was measured without them is forgotten. */
  loaded: undefined;
  /** No face is being loaded any more. */
  idle: undefined;
  /** Installed fonts were listed. */
  local: undefined;
}>();

/** Where the bytes of a font file come from; tests put their own reader here. */
export const fontSource = {
  async read(url: string): Promise<ArrayBuffer> {
    const response = await fetch(url);
    if (!response.ok) throw new Error(`${response.status} ${response.statusText}`);
    return response.arrayBuffer();
  },
};

/** One face file on its way; each is asked for once a run, whatever comes of it. */
export interface FaceLoad {
  status: 'loading' | 'loaded' | 'error';
  bytes: ArrayBuffer | null;
  done: Promise<FaceLoad>;
}

type FaceWish = Pick<ResolvedStyle, 'fontFamily' | 'fontWeight' | 'fontStyle'>;

const loads = new Map<string, FaceLoad>();
let inProgress = 0;

/**
 * Loads the file of a face, or the one with further letters of it, and hands it to the platform, so that text is
 * measured and drawn with it.
 */
export function loadFaceFile(
  family: FontFamily,
  face: FontFace,
  letters: LetterSet | null = null,
): Promise<FaceLoad> {
  const key = faceKey(family, face, letters);
  const known = loads.get(key);
  if (known) return known.done;
  const load: FaceLoad = { status: 'loading', bytes: null, done: null as unknown as Promise<FaceLoad> };
  loads.set(key, load);
  inProgress++;
  load.done = readFace(family, face, letters, load)
    .catch(error => {
      load.status = 'error';
      console.warn(`Font ${family.family} failed to load`, error);
    })
    .then(() => {
      if (--inProgress === 0) fontEvents.emit('idle');
      return load;
    });
  return load.done;
}

async function readFace(
  { family }: FontFamily,
  face: FontFace,
  letters: LetterSet | null,
  load: FaceLoad,
): Promise<void> {
  const { weight, style, url: mainUrl, data } = face;
  if (!(await hasItsFile(face))) {
    // By family and style the platform finds the right one.
    load.status = 'loaded';
    return;
  }
  const url = letters ? await letterSetUrl(family, weight, style, letters) : await mainUrl?.();
  if (url) load.bytes = await fontSource.read(url);
  // An installed face goes by its own name: asked for by family, the platform may take a narrower or another one.
  const name = letters ? undefined : data?.postscriptName;
  const source = load.bytes?.slice(0) ?? (name && `local(${JSON.stringify(name)})`);
  if (!source) {
    load.status = 'error';
    return;
  }
  if (typeof document !== 'undefined' && typeof FontFace !== 'undefined') {
    const registered = new FontFace(family, source, {
      weight: String(weight),
      style,
      display: 'block',
      ...(letters && { unicodeRange: letters === 'symbols' ? SYMBOL_RANGES : LETTER_SETS[letters] }),
    });
    document.fonts.add(await registered.load());
  }
  load.status = 'loaded';
  announceFaces();
}

/** Whether the platform's handle to an installed face leads to its own file, and not to that of the italics. */
async function hasItsFile({ data, style, isOneOfMany }: FontFace): Promise<boolean> {
  return !data || !isOneOfMany || (await isItalicFile(await data.blob())) === (style === 'italic');
}

async function letterSetUrl(family: string, weight: number, style: string, letters: LetterSet) {
  const { findLetterSet } = await import('./letter-set-files');
  return findLetterSet(family, weight, style, letters);
}

/**
 * Loads the face that serves a style, or what it needs for a character beyond its main file; null for unknown families,
 * and where an installed one has all its letters in one file.
 */
export function loadStyleFace(style: FaceWish, character = ''): Promise<FaceLoad> | null {
  const letters = character ? letterSetOf(character) : null;
  const serving = servingFile(style, letters);
  const isThere = letters === 'symbols' || serving?.face.url || (serving?.face.data && !letters);
  if (!serving || !isThere) return null;
  const load = loadFaceFile(serving.family, serving.face, letters);
  if (!letters || letters === 'symbols' || serving.family.family === LETTERS_OF_ALL) return load;
  // Some families have a set only in part: Lato has the letters of Polish, but not those of Czech.
  const { family, face } = servingFile(
    { ...style, fontFamily: SYMBOL_FAMILY, fontStyle: serving.face.style },
    letters,
  )!;
  return loadFaceFile(family, face, letters).then(() => load);
}

/** Whether text in a style is measured without its face, since that is still to come. */
export function isFaceAwaited(style: FaceWish): boolean {
  const serving = servingFace(style);
  if (!serving) return false;
  const load = loads.get(serving.key);
  return !load || load.status === 'loading';
}

export function loadFontFace(
  fontFamily: string,
  fontWeight = 400,
  fontStyle: FaceWish['fontStyle'] = 'normal',
) {
  return loadStyleFace({ fontFamily, fontWeight, fontStyle });
}

/** Resolves when no face is being loaded. */
export async function whenFontsIdle(): Promise<void> {
  if (!inProgress) return;
  await new Promise<void>(resolve => {
    const stop = fontEvents.on('idle', () => {
      stop();
      resolve();
    });
  });
}

/** Lists the installed fonts as families of their own and gives their number. */
export async function listLocalFonts(): Promise<number> {
  const count = await queryLocalFontFamilies();
  fontEvents.emit('local');
  return count;
}

let asked: Promise<unknown> | null = null;

/**
 * Lists the installed fonts for texts that name them, once a run. `quietly` does so only where the user has allowed it
 * before; else the browser may ask. Where it refuses, the fonts stay unknown.
 */
export async function findInstalledFonts({ quietly = false } = {}): Promise<void> {
  if (asked || !canListLocalFonts()) return void (await asked);
  if (quietly && !(await mayListLocalFonts())) return;
  asked ??= listLocalFonts().catch(() => null);
  await asked;
}

async function mayListLocalFonts(): Promise<boolean> {
  const permission = { name: 'local-fonts' as PermissionName };
  const status = await navigator.permissions?.query(permission).catch(() => null);
  return status?.state === 'granted';
}

/** Reads the outlines and tables of a font file. */
export async function parseFontBytes(bytes: ArrayBuffer): Promise<ParsedFont> {
  const { parse } = await import('opentype.js');
  // Fonts with tens of thousands of ideographs would else hold the page for seconds: their glyphs are read when asked for.
  const isLarge = bytes.byteLength >= LARGE_FONT;
  const font = parse(bytes, { lowMemory: isLarge });
  // The parser counts those that it has read.
  if (isLarge) Object.defineProperty(font.glyphs, 'length', { get: () => font.numGlyphs, set: () => {} });
  // It kerns by what a font has for no script in particular, where some have nothing for letters.
  const pairs = font.position.getKerningTables('latn');
  if (pairs?.length) font.position.defaultKerningTables = pairs;
  return font;
}

/** In bytes. */
const LARGE_FONT = 2 ** 21;

/** The face that serves a style, with its family and its key in all caches of faces. */
export interface ServingFace {
  family: FontFamily;
  face: FontFace;
  key: string;
}

let servingFaces = new WeakMap<FaceWish, ServingFace | null>();
fontEvents.on('local', () => {
  servingFaces = new WeakMap();
  // Text that names one of them was measured with what the platform took for it.
  announceFaces();
});

/** Looked up once a style record, since drawing asks for every glyph. */
export function servingFace(style: FaceWish): ServingFace | null {
  let serving = servingFaces.get(style);
  if (serving === undefined) {
    const family = findFontFamily(style.fontFamily);
    const face = family && matchFace(family, style.fontWeight || 400, style.fontStyle);
    serving = family && face ? { family, face, key: faceKey(family, face) } : null;
    servingFaces.set(style, serving);
  }
  return serving;
}

/** The face whose file has a set of letters for a style. */
function servingFile(
  style: FaceWish,
  letters: LetterSet | null,
): Pick<ServingFace, 'family' | 'face'> | null {
  const own = servingFace(style);
  if (letters !== 'symbols' && style.fontFamily !== SYMBOL_FAMILY) return own;
  // Beside letters that are only made to lean, these are, too.
  return { family: SYMBOLS, face: matchFace(SYMBOLS, style.fontWeight, own?.face.style ?? style.fontStyle)! };
}

const SYMBOLS: FontFamily = {
  family: SYMBOL_FAMILY,
  category: 'sans-serif',
  source: 'bundled',
  faces: [400, 700].flatMap(weight => [
    { weight, style: 'normal' },
    { weight, style: 'italic' },
  ]),
};

/** The key of the face that serves a style, or null. */
export function fontFaceKey(style: FaceWish): string | null {
  return servingFace(style)?.key ?? null;
}

/** What is made of the bytes of a face, once a face. Further letters of a face are a font of their own. */
export interface FaceReader<T> {
  /** Null when the face that serves a style has no file that can be read. */
  load(style: FaceWish, letters?: LetterSet | null): Promise<T | null>;
  /** The same if it is there; undefined, without starting anything, as long as it isn't. */
  loaded(style: FaceWish, letters?: LetterSet | null): T | null | undefined;
}

/** Has each face read once; one file may hold all weights of a family. */
export function faceReader<T>(read: (bytes: ArrayBuffer, weight: number) => Promise<T>): FaceReader<T> {
  const reads = new Map<string, Promise<T | null>>();
  const done = new Map<string, T | null>();
  return {
    async load(style, letters = null) {
      const serving = servingFile(style, letters);
      if (!serving) return null;
      const { family, face } = serving;
      const key = faceKey(family, face, letters);
      let reading = reads.get(key);
      if (!reading) {
        reading = readFile(family, face, letters, read).then(font => {
          done.set(key, font);
          return font;
        });
        reads.set(key, reading);
      }
      return reading;
    },
    loaded(style, letters = null) {
      const serving = servingFile(style, letters);
      return serving && done.get(faceKey(serving.family, serving.face, letters));
    },
  };
}

async function readFile<T>(
  family: FontFamily,
  face: FontFace,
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

/** The parsed font of the face that serves a style; null when it has none that can be read. */
export const loadParsedFont = parsedFonts.load;

/**
 * The parsed font as far as it is there now. The first call for a face starts the parse; once the font is
 * there, text that was set without it is set again.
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

function faceKey(
  { family }: FontFamily,
  { weight, style }: FontFace,
  letters: LetterSet | null = null,
): string {
  return `${family.toLowerCase()}|${weight}|${style}${letters ? `|${letters}` : ''}`;
}

let announcement: ReturnType<typeof setTimeout> | undefined;

/** Has text set again with the faces that have come; several that come soon after each other are announced once. */
function announceFaces(): void {
  clearTimeout(announcement);
  announcement = setTimeout(announceNow, 16);
}

/** Announces what has come without waiting for more. */
export function announceNow(): void {
  if (announcement === undefined) return;
  clearTimeout(announcement);
  announcement = undefined;
  resetTextCaches();
  fontEvents.emit('loaded');
}
