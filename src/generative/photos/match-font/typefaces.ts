/** The category of a typeface and its visual traits. */
export interface TypefaceClass {
  /**
   * One of the keys of CATEGORIES, or null where an answer names none.
   */
  category: string | null;
  /**
   * Compared letter by letter, so traits have to be spelled like the main names in TRAIT_SYNONYMS.
   */
  traits: ReadonlySet<string>;
}

/** Classes of typefaces: the category, the traits and the names. */
type Table = readonly (readonly [category: string, traits: string, names: string])[];

/**
 * Names must be written as fontKey returns them, in lowercase with single spaces, and lists must
 * be separated by a comma and one space, because classesOf splits exactly there. If a name occurs
 * twice, the later row wins.
 */
const OWN: Table = [
  ['sans-serif', 'grotesque, neutral', 'inter, roboto'],
  ['sans-serif', 'humanist, neutral', 'open sans'],
  ['sans-serif', 'humanist, rounded', 'lato'],
  ['sans-serif', 'geometric, wide', 'montserrat'],
  ['sans-serif', 'geometric', 'poppins'],
  ['sans-serif', 'condensed, grotesque', 'oswald'],
  ['display', 'condensed, caps, grotesque', 'bebas neue'],
  ['serif', 'transitional', 'source serif 4'],
  ['serif', 'transitional, sturdy', 'merriweather'],
  ['serif', 'didone, high-contrast', 'playfair display'],
  ['serif', 'oldstyle, calligraphic', 'lora'],
  ['monospace', 'grotesque', 'roboto mono'],
  ['monospace', 'humanist', 'source code pro'],
  ['handwriting', 'script, brush, retro', 'pacifico'],
  ['display', 'script, retro, bold', 'lobster'],
  ['handwriting', 'script, calligraphic', 'dancing script'],
  ['handwriting', 'marker, caps', 'permanent marker'],
];

/**
 * Consulted by classifyTypeface but not by ownClass. These names also match as the beginning of a
 * longer name.
 */
const WELL_KNOWN: Table = [
  [
    'sans-serif',
    'grotesque, neutral',
    'helvetica, helvetica neue, arial, sf pro, san francisco, univers, neue haas grotesk',
  ],
  ['sans-serif', 'grotesque', 'akzidenz, akzidenz-grotesk'],
  ['sans-serif', 'humanist, neutral', 'segoe ui, noto sans'],
  ['sans-serif', 'humanist', 'frutiger, myriad, myriad pro, tahoma, trebuchet ms, gill sans, source sans'],
  ['sans-serif', 'humanist, wide', 'verdana'],
  ['sans-serif', 'humanist, rounded', 'calibri'],
  ['sans-serif', 'geometric', 'futura, avenir, proxima nova, gt walsheim, circular'],
  ['sans-serif', 'geometric, wide', 'century gothic, gotham, avant garde, itc avant garde gothic'],
  ['sans-serif', 'grotesque, condensed', 'din, din condensed, franklin gothic, trade gothic'],
  ['display', 'condensed, grotesque, bold', 'impact'],
  ['display', 'condensed, grotesque', 'league gothic, alternate gothic'],
  ['serif', 'transitional', 'times new roman, times, baskerville, libre baskerville, pt serif'],
  ['serif', 'transitional, sturdy', 'georgia, cambria'],
  ['serif', 'oldstyle', 'garamond, eb garamond, caslon, minion, bembo'],
  ['serif', 'oldstyle, calligraphic', 'palatino'],
  ['serif', 'didone, high-contrast', 'bodoni, didot'],
  ['display', 'didone, high-contrast, bold', 'abril fatface'],
  ['serif', 'slab, sturdy', 'rockwell, clarendon'],
  ['monospace', 'slab', 'courier, courier new'],
  ['monospace', 'humanist', 'consolas, fira code'],
  ['monospace', 'grotesque', 'menlo, monaco, jetbrains mono'],
  ['handwriting', 'script, brush', 'brush script, brush script mt'],
  ['handwriting', 'script, calligraphic', 'great vibes'],
  ['handwriting', 'casual, rounded', 'comic sans, comic sans ms'],
  ['display', 'retro, bold, rounded', 'cooper black'],
];

/**
 * A Map and not a plain object, so that a word such as 'constructor' finds nothing.
 */
const CATEGORIES = new Map([
  ['serif', 'Serif'],
  ['sans-serif', 'Sans serif'],
  ['display', 'Display face'],
  ['handwriting', 'Script'],
  ['monospace', 'Monospaced'],
]);

/** Other names that services use for the categories. */
const CATEGORY_SYNONYMS = synonyms({
  'sans-serif': 'sans, sans serif, sansserif, grotesk',
  serif: 'slab, slab serif, slab-serif',
  handwriting: 'script, handwritten, cursive, calligraphic, brush',
  monospace: 'mono, monospaced',
  display: 'decorative',
});

/**
 * Separate from the synonyms of categories, since a word can mean different things: 'slab' is read
 * as the category 'serif', but stays 'slab' as a trait.
 */
const TRAIT_SYNONYMS = synonyms({
  grotesque: 'neo-grotesque, neogrotesque, grotesk',
  oldstyle: 'old-style, old style, garalde',
  didone: 'modern',
  'high-contrast': 'high contrast',
  condensed: 'narrow, compressed',
  wide: 'extended',
  caps: 'all caps, uppercase',
  slab: 'slab serif, slab-serif, egyptian',
  script: 'handwritten, cursive',
});

const OWN_CLASSES = classesOf(OWN);
const KNOWN_CLASSES = classesOf(WELL_KNOWN);

/**
 * The space in front is required, so a name that consists of nothing but 'black' is kept.
 */
const STYLE_ENDING = / (regular|bold|italic|oblique|light|medium|semibold|black|heavy|thin|std|lt|\d+)$/;

/** Returns a normalized name for lookups, without weight and maker. */
export function fontKey(name: unknown): string {
  let key = textOf(name).toLowerCase().replace(/_/g, ' ').replace(/\s+/g, ' ').trim();
  // Takes off one ending per round and stops at a known name. Without that check 'cooper black'
  // would lose its last word and 'source serif 4' its number. 'futura std medium 65' goes through
  // 'futura std medium' and 'futura std' to 'futura'.
  while (STYLE_ENDING.test(key) && !OWN_CLASSES.has(key) && !KNOWN_CLASSES.has(key))
    key = key.replace(STYLE_ENDING, '');
  return key;
}

export function normalizeCategory(word: unknown): string | null {
  const name = textOf(word).toLowerCase().trim();
  // The main names are tested first because the synonyms don't contain them.
  return CATEGORIES.has(name) ? name : (CATEGORY_SYNONYMS.get(name) ?? null);
}

export function normalizeTraits(list: unknown): ReadonlySet<string> {
  // Anything but an array counts as no traits, and entries that are neither strings nor numbers
  // become empty and are dropped.
  const words = Array.isArray(list) ? list.map(word => textOf(word).toLowerCase().trim()) : [];
  // Unknown words are kept, as they can still match each other. 'modern' and 'didone' end up as
  // one trait.
  return new Set(words.filter(Boolean).map(word => TRAIT_SYNONYMS.get(word) ?? word));
}

/** Returns the class of one of the program's own fonts. */
export function ownClass(key: string): TypefaceClass | null {
  return OWN_CLASSES.get(key) ?? null;
}

/** Returns the class of any known typeface. Variants have the class of their family. */
export function classifyTypeface(name: unknown): TypefaceClass | null {
  const key = fontKey(name);
  // The longest match wins, so 'helvetica neue condensed' belongs to 'helvetica neue' and not to
  // 'helvetica'. The space after the name keeps 'dining' from matching 'din'.
  const family = [...KNOWN_CLASSES.keys()]
    .filter(known => key.startsWith(`${known} `))
    .sort((a, b) => b.length - a.length)[0];
  // Exact names go before the family. Without a family the last lookup finds nothing and the
  // result is null.
  return OWN_CLASSES.get(key) ?? KNOWN_CLASSES.get(key) ?? KNOWN_CLASSES.get(family) ?? null;
}

/** Returns how similar two classes of typefaces look, from 0 to 1. */
export function classSimilarity(a: TypefaceClass | null, b: TypefaceClass | null): number {
  if (!a || !b) return 0;
  let sum = 0;
  // The same category counts 0.55. A display face can look like one of any other category, so that
  // pair still gets 0.15.
  if (a.category && b.category) {
    if (a.category === b.category) sum += 0.55;
    else if (a.category === 'display' || b.category === 'display') sum += 0.15;
  }
  // Dividing by the larger set lowers the share for traits that only one side has. Inter and Open
  // Sans share one of two traits: 0.55 + 0.45 / 2 = 0.775. Lobster and Pacifico share two of
  // three: 0.15 + 0.3 = 0.45.
  const most = Math.max(a.traits.size, b.traits.size);
  const shared = [...a.traits].filter(trait => b.traits.has(trait)).length;
  // The check also prevents a division of zero by zero, which would make the score NaN.
  if (a.traits.size && b.traits.size) sum += (0.45 * shared) / most;
  return Math.min(1, sum);
}

export function sharesTrait(a: TypefaceClass, b: TypefaceClass | null): boolean {
  return [...a.traits].some(trait => b?.traits.has(trait));
}

export function categoryLabel(category: string | null | undefined): string {
  // Expects a main name. Null, undefined and synonyms get the general label.
  return CATEGORIES.get(category ?? '') ?? 'Similar style';
}

/**
 * Lets the functions above take unchecked values: null, objects and booleans become an empty
 * string.
 */
const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

/**
 * A function declaration, as the constants above call it while the module loads. As a constant it
 * would not exist yet at that point.
 */
function classesOf(table: Table): Map<string, TypefaceClass> {
  return new Map(
    table.flatMap(([category, traits, names]) => {
      // All names of a row share this object, so a change to it would affect each of them.
      const found: TypefaceClass = { category, traits: new Set(traits.split(', ')) };
      return names.split(', ').map(name => [name, found] as const);
    }),
  );
}

/** Maps each synonym to its main name. */
function synonyms(words: Readonly<Record<string, string>>): Map<string, string> {
  return new Map(
    Object.entries(words).flatMap(([name, list]) => list.split(', ').map(word => [word, name] as const)),
  );
}
