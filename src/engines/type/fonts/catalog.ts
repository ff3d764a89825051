import { UserError } from '../../../base/user-error';
import { makeMeasuringSurface } from './measuring-surface';

export type FontStyle = 'normal' | 'italic';

/** A weight and style of a family, with its file or the system's handle to it. */
export interface FontFace {
  weight: number;
  style: FontStyle;
  /** Returns the URL of a bundled face. */
  url?: () => Promise<string>;
  /** The handle of an installed font. */
  data?: LocalFontData;
  /** The style name of an installed font, such as "Semibold Italic". */
  name?: string;
  /**
   * Whether the system lists only some faces of a variable font. Their handles may lead to the italic file
   * instead.
   */
  isOneOfMany?: boolean;
}

export interface FontFamily {
  family: string;
  category: 'sans-serif' | 'serif' | 'display' | 'handwriting' | 'monospace' | 'local';
  faces: FontFace[];
  source: 'bundled' | 'local';
  /** Returns the license of a bundled family. */
  license?: () => Promise<string>;
}

/** What the system tells about an installed font. */
export interface LocalFontData {
  family: string;
  style: string;
  postscriptName?: string;
  blob(): Promise<Blob>;
}

const ALL = '400 400i 700 700i';

/** The bundled families in menu order. */
export const BUNDLED_FONTS: FontFamily[] = [
  bundled('Inter', 'sans-serif', ALL),
  bundled('Roboto', 'sans-serif', ALL),
  bundled('Open Sans', 'sans-serif', ALL),
  bundled('Lato', 'sans-serif', ALL),
  bundled('Montserrat', 'sans-serif', ALL),
  bundled('Poppins', 'sans-serif', ALL),
  bundled('Oswald', 'sans-serif', '400 700'),
  bundled('Bebas Neue', 'display', '400'),
  bundled('Source Serif 4', 'serif', ALL),
  bundled('Merriweather', 'serif', ALL),
  bundled('Playfair Display', 'serif', ALL),
  bundled('Lora', 'serif', ALL),
  bundled('Roboto Mono', 'monospace', ALL),
  bundled('Source Code Pro', 'monospace', ALL),
  bundled('Pacifico', 'handwriting', '400'),
  bundled('Lobster', 'display', '400'),
  bundled('Dancing Script', 'handwriting', '400 700'),
  bundled('Permanent Marker', 'handwriting', '400'),
];

/** Adds the default family for offline use at the start of the list. */
export function addOfflineFonts(): void {
  if (findFontFamily('Noto Sans')?.source !== 'bundled') {
    BUNDLED_FONTS.unshift(bundled('Noto Sans', 'sans-serif', '400 700 400i 700i'));
  }
}

/** Returns all families: the bundled ones in their order, then the installed ones by name. */
export function fontList(): FontFamily[] {
  return [...BUNDLED_FONTS, ...localFontFamilies()];
}

/** Returns the names of all families in that order. */
export function familyNames(): string[] {
  return fontList().map(({ family }) => family);
}

export interface Face {
  weight: number;
  style: FontStyle;
}

export const REGULAR: Readonly<Face> = { weight: 400, style: 'normal' };

/** The faces offered for unknown or mixed families. */
export const USUAL_FACES: readonly Face[] = [400, 700].flatMap(weight => [
  { weight, style: 'normal' },
  { weight, style: 'italic' },
]);

export function findFontFamily(name: string): FontFamily | null {
  const key = name.toLowerCase();
  return BUNDLED_FONTS.find(({ family }) => family.toLowerCase() === key) ?? localFamilies.get(key) ?? null;
}

/** Returns the weights and styles of a family. Unknown families count as having only a regular face. */
export function familyFaces(name: string): Face[] {
  const faces = new Map<string, Face>();
  for (const { weight, style } of findFontFamily(name)?.faces ?? [REGULAR])
    faces.set(`${weight}${style}`, { weight, style });
  return [...faces.values()].sort((a, b) => a.weight - b.weight || (a.style === 'normal' ? -1 : 1));
}

/** Returns the face for text that changes its family: the same one, else the regular or lightest one. */
export function faceInFamily(name: string, current: Face): Face {
  const faces = familyFaces(name);
  const same = (a: Face) => (b: Face) => a.weight === b.weight && a.style === b.style;
  return faces.find(same(current)) ?? faces.find(same(REGULAR)) ?? faces[0];
}

/** Returns the closest face. The right style takes precedence over the nearest weight. */
export function matchFace({ faces }: FontFamily, weight: number, style: string): FontFace | null {
  const distance = (face: FontFace) => Math.abs(face.weight - weight) + (face.style === style ? 0 : 1000);
  return faces.toSorted((a, b) => distance(a) - distance(b))[0] ?? null;
}

const WEIGHT_NAMES: Record<number, string> = {
  100: 'Thin',
  200: 'ExtraLight',
  300: 'Light',
  400: 'Regular',
  500: 'Medium',
  600: 'SemiBold',
  700: 'Bold',
  800: 'ExtraBold',
  900: 'Black',
};

export function faceStyleName(weight: number, style: string): string {
  const name = WEIGHT_NAMES[weight] ?? String(weight);
  if (style !== 'italic') return name;
  return weight === 400 ? 'Italic' : `${name} Italic`;
}

const WEIGHT_PATTERNS: [RegExp, number][] = [
  [/(extra|ultra)\s*light/, 200],
  [/semi\s*bold|demi/, 600],
  [/(extra|ultra)\s*bold/, 800],
  [/thin|hairline/, 100],
  [/light/, 300],
  [/medium/, 500],
  [/black|heavy/, 900],
  [/bold/, 700],
];

/** Reads weight and style from the style name of an installed font. */
export function faceFromStyleName(name: string): { weight: number; style: FontStyle } {
  const lower = name.toLowerCase();
  // Japanese fonts number their weights from W0 to W9.
  const counted = /^w(\d)$/.exec(lower);
  const weight = counted
    ? Math.max(100, 100 * Number(counted[1]))
    : (WEIGHT_PATTERNS.find(([pattern]) => pattern.test(lower))?.[1] ?? 400);
  return { weight, style: /italic|oblique/.test(lower) ? 'italic' : 'normal' };
}

/**
 * Ranks faces of the same weight. Plain ones have the lowest value, then "book", then variants such as
 * condensed.
 */
function oddity({ name = '' }: FontFace): number {
  const rest = name.toLowerCase().replace(PLAIN_WORDS, '');
  return /[a-z]/.test(rest.replace('book', '')) ? 2 : Number(rest.includes('book'));
}
const PLAIN_WORDS =
  /extra|ultra|semi(?!con|ex)|demi|light|bold|thin|hairline|medium|black|heavy|italic|oblique|regular|roman|normal/g;

type WithLocalFonts = typeof globalThis & { queryLocalFonts?: () => Promise<LocalFontData[]> };

export function canListLocalFonts(): boolean {
  return typeof (globalThis as WithLocalFonts).queryLocalFonts === 'function';
}

/** Returns the installed families that were listed so far, by name. */
export function localFontFamilies(): FontFamily[] {
  return [...localFamilies.values()].sort((a, b) => a.family.localeCompare(b.family));
}

/** Lists the installed fonts. The browser may ask the user for permission. */
export async function queryLocalFontFamilies(): Promise<number> {
  const query = (globalThis as WithLocalFonts).queryLocalFonts;
  if (!query) throw new UserError('This browser cannot list local fonts.');
  const fonts = await query.call(globalThis);
  localFamilies.clear();
  for (const data of fonts) {
    const key = data.family.toLowerCase();
    if (findFontFamily(key)?.source === 'bundled') continue;
    let family = localFamilies.get(key);
    if (!family) {
      family = { family: data.family, category: 'local', faces: [], source: 'local' };
      localFamilies.set(key, family);
    }
    family.faces.push({ ...faceFromStyleName(data.style), data, name: data.style });
  }
  for (const family of localFamilies.values()) {
    // If several faces have the same weight, the first one is used.
    const listed = family.faces.sort((a, b) => oddity(a) - oddity(b));
    let faces: FontFace[] | undefined;
    Object.defineProperty(family, 'faces', { get: () => (faces ??= withItsWeights(family.family, listed)) });
  }
  return localFamilies.size;
}

/** Weights that a family seems to have without a face for them: browsers embolden letters by themselves. */
const DRAWN_BY_BROWSER = 1;

/** Adds the weights that the system doesn't list. Of a variable font, some systems only list one or two. */
function withItsWeights(family: string, faces: FontFace[]): FontFace[] {
  const first = faces.filter(({ style }, i) => faces.findIndex(face => face.style === style) === i);
  const isListed = (weight: number, style: FontStyle) =>
    faces.some(face => face.weight === weight && face.style === style);
  const weights = weightsOf(family);
  if (weights.length <= faces.length + DRAWN_BY_BROWSER) return faces;
  const missing = first.flatMap(({ style, data }) =>
    weights.filter(weight => !isListed(weight, style)).map(weight => ({ weight, style, data })),
  );
  return [...faces, ...missing].map(face => ({ ...face, isOneOfMany: true }));
}

/**
 * Finds the weights at which an installed family looks different. Must run before one of its faces is loaded,
 * which would then replace the whole family.
 */
function weightsOf(family: string): readonly number[] {
  let weights = weightsOfFonts.get(family);
  if (weights) return weights;
  const surface = makeMeasuringSurface();
  const reachAt = (weight: number): number => {
    if (!surface) return 0;
    surface.font = `${weight} 100px ${JSON.stringify(family)}`;
    const { width, actualBoundingBoxRight } = surface.measureText('Hamburg');
    return width + actualBoundingBoxRight;
  };
  const isNew = (weight: number) => reachAt(weight) !== reachAt(weight + (weight < 400 ? 100 : -100));
  weights = Object.keys(WEIGHT_NAMES)
    .map(Number)
    .filter(weight => weight === 400 || isNew(weight));
  weightsOfFonts.set(family, weights);
  return weights;
}

const weightsOfFonts = new Map<string, readonly number[]>();

const localFamilies = new Map<string, FontFamily>();

/** Loaded on demand, since the list of files is long. */
const fontFiles = () => import('./font-files');

function bundled(family: string, category: FontFamily['category'], faces: string): FontFamily {
  return {
    family,
    category,
    source: 'bundled',
    license: async () => (await fontFiles()).readFontLicense(family),
    faces: faces.split(' ').map(face => {
      const weight = Number.parseInt(face, 10);
      const style = face.endsWith('i') ? 'italic' : 'normal';
      return { weight, style, url: async () => (await fontFiles()).fontFileUrl(family, weight, style) };
    }),
  };
}
