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
  USUAL_FACES,
} from './catalog';
import { isItalicFile } from './font-collection';
import { LETTER_SETS, LETTERS_OF_ALL, type LetterSet, letterSetOf, SYMBOL_RANGES } from './letter-sets';

export const fontEvents = new Emitter<{
  /** Faces were loaded, and cached measurements were cleared. */
  loaded: undefined;
  /** No face is loading any more. */
  idle: undefined;
  /** The installed fonts were listed. */
  local: undefined;
}>();

/** Loads font files. Tests replace it. */
export const fontSource = {
  async read(url: string): Promise<ArrayBuffer> {
    const response = await fetch(url);
    if (!response.ok) throw new Error(`${response.status} ${response.statusText}`);
    return response.arrayBuffer();
  },
};

/** The state of loading a face's file. Each file is requested only once, even if that fails. */
export interface FaceLoad {
  status: 'loading' | 'loaded' | 'error';
  bytes: ArrayBuffer | null;
  done: Promise<FaceLoad>;
}

export type FaceWish = Pick<ResolvedStyle, 'fontFamily' | 'fontWeight' | 'fontStyle'>;

const loads = new Map<string, FaceLoad>();
let inProgress = 0;

/**
 * Loads a face's file, or one with additional characters, and registers it with the browser for measuring and
 * drawing.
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
    // The browser finds the right face by family and style.
    load.status = 'loaded';
    return;
  }
  const url = letters ? await letterSetUrl(family, weight, style, letters) : await mainUrl?.();
  if (url) load.bytes = await fontSource.read(url);
  // An installed face is identified by its PostScript name. By family, the browser might choose a condensed
  // face.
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

/** Whether the handle of an installed face leads to the right file, not to that of the italics. */
export async function hasItsFile({ data, style, isOneOfMany }: FontFace): Promise<boolean> {
  return !data || !isOneOfMany || (await isItalicFile(await data.blob())) === (style === 'italic');
}

async function letterSetUrl(family: string, weight: number, style: string, letters: LetterSet) {
  const { findLetterSet } = await import('./letter-set-files');
  return findLetterSet(family, weight, style, letters);
}

/**
 * Loads the face for a style, or the additional file for a character. Returns null for unknown families, and
 * for installed fonts with a single file.
 */
export function loadStyleFace(style: FaceWish, character = ''): Promise<FaceLoad> | null {
  const letters = character ? letterSetOf(character) : null;
  const serving = servingFile(style, letters);
  const isThere = letters === 'symbols' || serving?.face.url || (serving?.face.data && !letters);
  if (!serving || !isThere) return null;
  const load = loadFaceFile(serving.family, serving.face, letters);
  if (!letters || letters === 'symbols' || serving.family.family === LETTERS_OF_ALL) return load;
  // Some families have only a part of a set. Lato, for example, covers Polish but not Czech.
  const { family, face } = servingFile(
    { ...style, fontFamily: SYMBOL_FAMILY, fontStyle: serving.face.style },
    letters,
  )!;
  return loadFaceFile(family, face, letters).then(() => load);
}

/** Whether text in a style is measured without its font, because that is still loading. */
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

/** Resolves when no face is loading. */
export async function whenFontsIdle(): Promise<void> {
  if (!inProgress) return;
  await new Promise<void>(resolve => {
    const stop = fontEvents.on('idle', () => {
      stop();
      resolve();
    });
  });
}

/** Lists the installed fonts as families. Returns their number. */
export async function listLocalFonts(): Promise<number> {
  const count = await queryLocalFontFamilies();
  fontEvents.emit('local');
  return count;
}

let asked: Promise<unknown> | null = null;

/**
 * Lists the installed fonts once, for texts that use them. With `quietly`, only does so if the permission was
 * already granted; otherwise the browser may ask for it.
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

/** The face used for a style, with its family and cache key. */
export interface ServingFace {
  family: FontFamily;
  face: FontFace;
  key: string;
}

let servingFaces = new WeakMap<FaceWish, ServingFace | null>();
fontEvents.on('local', () => {
  servingFaces = new WeakMap();
  // Texts with these fonts were measured with substitutes.
  announceFaces();
});

/** Returns the face for a style. Cached per style record, since it is needed for every glyph. */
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

/** Returns the face whose file has a character set for a style. The key is that of the file. */
export function servingFile(style: FaceWish, letters: LetterSet | null): ServingFace | null {
  const own = servingFace(style);
  if (letters !== 'symbols' && style.fontFamily !== SYMBOL_FAMILY)
    return own && letters ? { ...own, key: faceKey(own.family, own.face, letters) } : own;
  // Symbols are slanted if the letters beside them are.
  const face = matchFace(SYMBOLS, style.fontWeight, own?.face.style ?? style.fontStyle)!;
  return { family: SYMBOLS, face, key: faceKey(SYMBOLS, face, letters) };
}

const SYMBOLS: FontFamily = {
  family: SYMBOL_FAMILY,
  category: 'sans-serif',
  source: 'bundled',
  faces: [...USUAL_FACES],
};

/** Returns the cache key of the face for a style, or null. */
export function fontFaceKey(style: FaceWish): string | null {
  return servingFace(style)?.key ?? null;
}

function faceKey(
  { family }: FontFamily,
  { weight, style }: FontFace,
  letters: LetterSet | null = null,
): string {
  return `${family.toLowerCase()}|${weight}|${style}${letters ? `|${letters}` : ''}`;
}

let announcement: ReturnType<typeof setTimeout> | undefined;

/** Triggers a new layout of texts after faces were loaded. Combines several within a short time. */
export function announceFaces(): void {
  clearTimeout(announcement);
  announcement = setTimeout(announceNow, 16);
}

/** Triggers the new layout immediately. */
export function announceNow(): void {
  if (announcement === undefined) return;
  clearTimeout(announcement);
  announcement = undefined;
  resetTextCaches();
  fontEvents.emit('loaded');
}
