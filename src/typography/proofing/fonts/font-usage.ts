/*
 * Counts the fonts of a document by walking the styled ranges of its texts, and picks replacements
 * for those that are missing. The key from `fontKey` ties both halves together: usage is grouped
 * by it, and a replacement later finds its ranges by the same key. For a missing entry,
 * `closestFamily` suggests a family by name, and `fontAttrsFor` then turns the chosen family into
 * a face near the old weight and style. Nothing is cached here, so each count reads the document
 * again.
 */
import type { DocumentView } from '../../../core/document/document-view';
import type { CharAttrs } from '../../../core/document/text-types';
import { faceStyleName, findFontFamily, matchFace } from '../../../engines/type/fonts/catalog';
import { styledRanges } from '../../../engines/type/layout/styled-ranges';
import { documentTexts } from '../texts/document-texts';

export type FontAttrs = Pick<CharAttrs, 'fontFamily' | 'fontWeight' | 'fontStyle'>;

/** A font that is used in a document. */
export interface FontUse {
  key: string;
  family: string;
  weight: number;
  style: string;
  chars: number;
  /** Text ids as in `documentTexts`. */
  objects: Set<string>;
  /** Whether the family is unavailable. */
  missing: boolean;
}

/** Families that every browser can replace. */
const GENERIC_FAMILIES = new Set([
  'serif',
  'sans-serif',
  'monospace',
  'cursive',
  'fantasy',
  'system-ui',
  'ui-serif',
  'ui-sans-serif',
  'ui-monospace',
  'ui-rounded',
  'math',
  'emoji',
]);

function isFontAvailable(family: string): boolean {
  return GENERIC_FAMILIES.has(family.toLowerCase()) || !!findFontFamily(family);
}

/**
 * Weight and style are filled in, so a style that leaves them out gets the same key as one that
 * sets 400 and normal, such as `Lato|400|normal`. Families are compared as spelled: `Inter` and
 * `inter` give two keys.
 */
export function fontKey({ fontFamily, fontWeight, fontStyle }: Partial<FontAttrs>): string {
  return `${fontFamily}|${fontWeight || 400}|${fontStyle || 'normal'}`;
}

/** Returns the fonts used in the given texts, by default in the whole document. */
export function fontUsage(doc: DocumentView, texts = documentTexts(doc)): FontUse[] {
  const uses = new Map<string, FontUse>();
  for (const { id, node } of texts) {
    for (const { start, end, style } of styledRanges(node)) {
      // Empty ranges are skipped only in a text with characters. An empty text still counts as a
      // use of its font, with 0 characters and one object.
      if (start === end && node.text) continue;
      const key = fontKey(style);
      let use = uses.get(key);
      if (!use) {
        const { fontFamily: family, fontWeight, fontStyle } = style;
        const face = { family, weight: fontWeight || 400, style: fontStyle || 'normal' };
        use = { key, ...face, chars: 0, objects: new Set(), missing: !isFontAvailable(family) };
        uses.set(key, use);
      }
      use.chars += end - start;
      use.objects.add(id);
    }
  }
  const slant = ({ style }: FontUse) => (style === 'italic' ? 1 : 0);
  return [...uses.values()].sort(
    (a, b) => a.family.localeCompare(b.family) || a.weight - b.weight || slant(a) - slant(b),
  );
}

export function missingFonts(doc: DocumentView): FontUse[] {
  return fontUsage(doc).filter(({ missing }) => missing);
}

export function fontDisplayName({ family, weight, style }: FontUse): string {
  return `${family} ${faceStyleName(weight, style)}`;
}

/** Returns the closest available weight and style of a family. */
export function fontAttrsFor(family: string, weight = 400, style = 'normal'): FontAttrs {
  // An unknown family keeps the weight asked for, and any style but italic becomes normal.
  const known = findFontFamily(family);
  const face = known && matchFace(known, weight, style);
  return {
    fontFamily: family,
    fontWeight: face?.weight ?? weight,
    fontStyle: face?.style ?? (style === 'italic' ? 'italic' : 'normal'),
  };
}

/**
 * The first match wins, so the order matters: `Courier Condensed` becomes Roboto Mono, not Oswald.
 * The lookahead for `sans` guards only the word `serif`, so `Sans Serif` falls through to Inter.
 */
const SUBSTITUTES: readonly [RegExp, string][] = [
  [/mono|code|courier|consol|menlo/, 'Roboto Mono'],
  [/script|hand|brush|marker|comic/, 'Dancing Script'],
  [
    /^(?!.*sans).*serif|times|georgia|garamond|baskerville|book|roman|caslon|bodoni|minion|palatino|cambria/,
    'Source Serif 4',
  ],
  [/condensed|narrow|impact|oswald|league/, 'Oswald'],
  [/display|black|poster/, 'Bebas Neue'],
];

/** Returns the bundled family most similar to a missing one, judging by its name. */
export function closestFamily(name: string): string {
  const lower = name.toLowerCase();
  return SUBSTITUTES.find(([names]) => names.test(lower))?.[1] ?? 'Inter';
}
