/*
 * Holds the artwork of the built-in symbol libraries as plain path data, drawn on the 64 by 64
 * grid of the outline helpers. The tables are built once when the module loads, with small helpers
 * for repeated shapes, and are then joined with the library names into the exported list. Nothing
 * here touches a document: the parts become nodes or thumbnails elsewhere.
 */
import type { BuiltInLibraryId } from './library-names';
import { LIBRARY_NAMES } from './library-names';
import { circle, filled, type LibraryPart, polygon, rays, ring, star, stroked } from './library-outlines';

/** A symbol of a built-in library. */
export interface LibrarySymbol {
  /**
   * Has to be unique within its library. The two ids form the key that marks a document's copy,
   * such as library:arrows/right, so changing an id makes copies already in documents
   * unrecognizable and the symbol is added again.
   */
  id: string;
  /**
   * Names the symbol when it is added to a document. It is not part of the key, so it can change
   * freely.
   */
  name: string;
  /** From bottom to top. */
  parts: readonly LibraryPart[];
}

export interface SymbolLibrary {
  id: BuiltInLibraryId;
  name: string;
  symbols: readonly LibrarySymbol[];
}

const WHITE = '#ffffff';
/**
 * Shared by both suns and the lightning bolt, so a new value recolors all three.
 */
const SUN = '#ffc61a';
/**
 * Three clockwise arcs form the left, top and right bulge, and Z draws the flat base. The ends of
 * the last arc are about 26.04 apart, slightly more than its diameter of 26, in which case SVG
 * enlarges the radius until it fits.
 */
const CLOUD = 'M18 50A12 12 0 0 1 16 26.2 17 17 0 0 1 48.5 24 13 13 0 0 1 47 50Z';
/**
 * The same cloud moved up by 8 units, with its base at y = 42 instead of 50, which leaves room
 * below for rain and lightning.
 */
const HIGH_CLOUD = 'M18 42A12 12 0 0 1 16 18.2 17 17 0 0 1 48.5 16 13 13 0 0 1 47 42Z';

/**
 * The order of the arguments is the painting order, so later parts cover earlier ones. In the
 * search symbol the handle comes first, and the lens then hides its inner end.
 */
const symbol = (id: string, name: string, ...parts: LibraryPart[]): LibrarySymbol => ({ id, name, parts });

/**
 * The Record type makes the compiler reject a missing or unknown library id. Shapes with several
 * subpaths rely on the fill rule. Petals of the flower overlap, since their centers are 16 apart
 * with a radius of 10, and stay filled under the nonzero rule. The hole of the price tag needs
 * evenodd: its circle runs clockwise like the outline, so nonzero would count 2 there and fill it.
 */
const SYMBOLS: Readonly<Record<BuiltInLibraryId, readonly LibrarySymbol[]>> = {
  arrows: [
    symbol('right', 'Block Arrow', filled('#3b7ddd', 'M6 24H34V12L58 32 34 52V40H6Z')),
    symbol('double', 'Double Arrow', filled('#2a9d8f', 'M6 32 23 14V25H41V14L58 32 41 50V39H23V50Z')),
    symbol('chevron', 'Chevron', filled('#e4572e', 'M16 8H31L50 32 31 56H16L35 32Z')),
    symbol(
      'circle-right',
      'Circled Arrow',
      filled('#f0a020', circle(32, 32, 26)),
      stroked(WHITE, 'M19 32H44M34 21 45 32 34 43', 5),
    ),
    symbol(
      'return',
      'Return Arrow',
      stroked('#7048e8', 'M52 14V28A10 10 0 0 1 42 38H14M25 26 13 38 25 50', 6),
    ),
    symbol('curve', 'Curved Arrow', stroked('#d6336c', 'M12 52C12 30 24 20 50 20M39 8 51 20 39 32', 6)),
    symbol(
      'cycle',
      'Cycle Arrows',
      stroked('#2f9e44', 'M11 30A21.500 21.500 0 0 1 49 19M50 7V20H37', 6),
      stroked('#74b816', 'M53 34A21.500 21.500 0 0 1 15 45M14 57V44H27', 6),
    ),
    symbol('up-down', 'Up and Down', filled('#1971c2', 'M32 4 49 22H39V42H49L32 60 15 42H25V22H15Z')),
  ],
  interface: [
    symbol(
      'home',
      'Home',
      filled('#f2b880', 'M14 28H50V56H14Z'),
      filled('#c2410c', 'M32 8 60 33 56 37 32 16 8 37 4 33Z'),
      filled('#7a4f2a', 'M27 38H37V56H27Z'),
    ),
    symbol(
      'search',
      'Search',
      stroked('#52606d', 'M40 40 55 55', 7),
      filled('#d6e9ff', circle(27, 27, 17)),
      stroked('#2b6cb0', circle(27, 27, 17), 5),
    ),
    symbol(
      'heart',
      'Heart',
      filled('#e03131', 'M32 57C12 43 5 33 5 22A14 14 0 0 1 32 17 14 14 0 0 1 59 22C59 33 52 43 32 57Z'),
    ),
    symbol(
      'bell',
      'Bell',
      filled('#a35f00', circle(32, 50, 7)),
      filled('#f59f00', 'M32 6C21 6 17 15 17 25V37L9 48H55L47 37V25C47 15 43 6 32 6Z'),
    ),
    symbol(
      'chat',
      'Speech Bubble',
      filled(
        '#228be6',
        'M12 10H52A6 6 0 0 1 58 16V38A6 6 0 0 1 52 44H30L16 57V44H12A6 6 0 0 1 6 38V16A6 6 0 0 1 12 10Z',
      ),
      filled(WHITE, circle(20, 27, 3.5) + circle(32, 27, 3.5) + circle(44, 27, 3.5)),
    ),
    symbol(
      'mail',
      'Envelope',
      filled('#5c9ce6', 'M10 13H54A4 4 0 0 1 58 17V47A4 4 0 0 1 54 51H10A4 4 0 0 1 6 47V17A4 4 0 0 1 10 13Z'),
      stroked(WHITE, 'M9 18 32 36 55 18', 4),
    ),
    symbol(
      'lock',
      'Padlock',
      stroked('#6b7785', 'M20 30V20A12 12 0 0 1 44 20V30', 6),
      filled(
        '#f2b705',
        'M16 28H48A4 4 0 0 1 52 32V54A4 4 0 0 1 48 58H16A4 4 0 0 1 12 54V32A4 4 0 0 1 16 28Z',
      ),
      filled('#5b4300', 'M32 36A5 5 0 0 1 34.500 45.300V51H29.500V45.300A5 5 0 0 1 32 36Z'),
    ),
    symbol(
      'toggle',
      'Switch',
      filled('#40c057', 'M20 17H44A15 15 0 0 1 44 47H20A15 15 0 0 1 20 17Z'),
      filled(WHITE, circle(44, 32, 11)),
    ),
    symbol(
      'pin',
      'Map Pin',
      filled('#e8384f', 'M32 4A20 20 0 0 1 52 24C52 39 32 61 32 61S12 39 12 24A20 20 0 0 1 32 4Z'),
      filled(WHITE, circle(32, 24, 8)),
    ),
  ],
  nature: [
    symbol(
      'leaf',
      'Leaf',
      filled('#51a351', 'M12 52C4 26 22 8 57 7 58 42 38 60 12 52Z'),
      stroked('#2f6b2f', 'M6 58C18 42 30 30 43 21', 3),
    ),
    symbol(
      'pine',
      'Pine Tree',
      filled('#7a4f2a', 'M28 48H36V61H28Z'),
      filled('#2f7d4f', 'M32 3 46 21H40L51 35H45L57 51H7L19 35H13L24 21H18Z'),
    ),
    symbol(
      'flower',
      'Flower',
      filled('#f06595', ring(32, 32, 16, 10, 6)),
      filled('#ffd43b', circle(32, 32, 9)),
    ),
    symbol(
      'mountain',
      'Mountains',
      filled('#9fb0c3', 'M28 54 46 24 62 54Z'),
      filled('#6b7f99', 'M2 54 24 14 46 54Z'),
      filled(WHITE, 'M24 14 31.700 28 27 26 23.500 30 20 26 16.300 28Z'),
    ),
    symbol(
      'wave',
      'Wave',
      stroked('#1c7ed6', 'M4 25C11 15 18 15 25 25S39 35 46 25 57 17 60 20', 5),
      stroked('#74c0fc', 'M4 42C11 32 18 32 25 42S39 52 46 42 57 34 60 37', 5),
    ),
    symbol(
      'mushroom',
      'Mushroom',
      filled('#f0dfbf', 'M25 32H39L42 54A4 4 0 0 1 38 58H26A4 4 0 0 1 22 54Z'),
      filled('#d9382b', 'M5 36C5 18 17 7 32 7S59 18 59 36Z'),
      filled(WHITE, circle(21, 24, 4.5) + circle(36, 17, 4) + circle(46, 28, 4)),
    ),
    symbol(
      'cactus',
      'Cactus',
      stroked('#3a9a5b', 'M32 50V12', 11),
      stroked('#3a9a5b', 'M32 40H17V27M32 33H47V20', 7),
      filled('#c8744a', 'M19 48H45L41 61H23Z'),
    ),
    symbol(
      'grass',
      'Grass Tuft',
      filled('#7cc04b', 'M6 57C9 42 8 32 3 22 15 29 21 41 21 57ZM43 57C44 43 50 32 61 25 56 36 56 46 57 57Z'),
      filled(
        '#4c9a2a',
        'M17 57C19 36 23 20 34 6 35 24 35 40 32 57ZM30 57C33 42 40 30 52 16 48 32 47 44 46 57Z',
      ),
    ),
  ],
  badges: [
    symbol(
      'seal',
      'Seal',
      filled('#c92a2a', star(32, 32, 29, 25, 18)),
      stroked(WHITE, circle(32, 32, 19), 2),
      filled(WHITE, star(32, 32, 12, 5, 5)),
    ),
    symbol(
      'ribbon',
      'Ribbon Banner',
      filled('#8f1d3f', 'M2 26H18V48H2L8 37ZM62 26H46V48H62L56 37Z'),
      filled('#d6336c', 'M10 18H54V40H10Z'),
    ),
    symbol(
      'shield',
      'Shield',
      filled('#1864ab', 'M32 4 56 12V30C56 46 44 56 32 60 20 56 8 46 8 30V12Z'),
      filled('#4c94d8', 'M32 4 56 12V30C56 46 44 56 32 60Z'),
    ),
    symbol(
      'rosette',
      'Rosette',
      filled('#1971c2', 'M19 36 12 60 22 56 29 62 35 40ZM45 36 52 60 42 56 35 62 29 40Z'),
      filled('#ffb300', star(32, 25, 22, 18, 14)),
      filled(WHITE, circle(32, 25, 11)),
    ),
    symbol(
      'tag',
      'Price Tag',
      filled('#12b886', `M8 6H30L59 35 35 59 6 30V8A2 2 0 0 1 8 6Z${circle(18, 18, 4.5)}`, 'evenodd'),
    ),
    symbol(
      'hex',
      'Hex Badge',
      filled('#5f3dc4', polygon(32, 32, 29, 6)),
      stroked('#d0bfff', polygon(32, 32, 21, 6), 3),
    ),
    symbol(
      'check',
      'Check Badge',
      filled('#2b8a3e', circle(32, 32, 27)),
      stroked(WHITE, 'M19 33 28 42 46 23', 6),
    ),
    symbol(
      'star',
      'Star Medal',
      filled('#c92a2a', 'M19 2H45L38 26H26Z'),
      filled('#f2b705', circle(32, 41, 20)),
      filled('#fff3bf', star(32, 41, 13, 5.5, 5)),
    ),
  ],
  weather: [
    symbol('sun', 'Sun', stroked('#f59f00', rays(32, 32, 21, 28, 8)), filled(SUN, circle(32, 32, 14))),
    symbol('cloud', 'Cloud', filled('#8fb4d9', CLOUD)),
    symbol(
      'partly',
      'Partly Sunny',
      stroked('#f59f00', rays(42, 20, 15, 19, 8), 3),
      filled(SUN, circle(42, 20, 10)),
      filled('#a9c6e3', 'M15 55A11 11 0 0 1 13 33.200 15 15 0 0 1 41 31 12 12 0 0 1 41 55Z'),
    ),
    symbol(
      'rain',
      'Rain',
      filled('#7f9db9', HIGH_CLOUD),
      stroked('#1c7ed6', 'M21 48 17 58M33 48 29 58M45 48 41 58'),
    ),
    symbol(
      'storm',
      'Thunderstorm',
      filled('#5f6f82', HIGH_CLOUD),
      filled(SUN, 'M35 32 21 48H30L26 62 43 43H34L40 32Z'),
    ),
    symbol(
      'snow',
      'Snowflake',
      stroked('#4dabf7', rays(32, 32, 0, 27, 6)),
      stroked('#4dabf7', snowTwigs(), 3.5),
    ),
    symbol('moon', 'Crescent Moon', filled('#e0c35a', 'M39 6A27 27 0 1 0 58 42 23 23 0 0 1 39 6Z')),
    symbol(
      'rainbow',
      'Rainbow',
      ...['#e03131', '#fcc419', '#40c057', '#228be6'].map((color, i) => {
        // The radii are 26, 21, 16 and 11. The step of 5 equals the stroke width, so the bands
        // touch without a gap: the first covers 23.5 to 28.5 and the second 18.5 to 23.5.
        const r = 26 - 5 * i;
        // The first band is M6 46A26 26 0 0 1 58 46, a half circle over the top. Butt caps replace
        // the round default, so all bands end flat at y = 46.
        return stroked(color, `M${32 - r} 46A${r} ${r} 0 0 1 ${32 + r} 46`, 5, { cap: 'butt' });
      }),
    ),
  ],
};

/**
 * Follows the order of LIBRARY_NAMES, so the menu and this list agree in order and wording.
 */
export const BUILTIN_SYMBOL_LIBRARIES: readonly SymbolLibrary[] = LIBRARY_NAMES.map(({ id, name }) => ({
  id,
  name,
  symbols: SYMBOLS[id],
}));

export function findLibrary(id: string): SymbolLibrary | null {
  // Accepts any string: 'nature' gives its library, an unknown id gives null.
  return BUILTIN_SYMBOL_LIBRARIES.find(library => library.id === id) ?? null;
}

/** Returns two short twigs for each arm of a snowflake. */
function snowTwigs(): string {
  // Angles are in radians, clockwise from the top, because y grows downward: angle 0 with r = 22
  // gives "32.00 10.00". The enclosing function must stay a hoisted declaration, as the table
  // above calls it while the module loads.
  const point = (angle: number, r: number) =>
    `${(32 + r * Math.sin(angle)).toFixed(2)} ${(32 - r * Math.cos(angle)).toFixed(2)}`;
  return Array.from({ length: 6 }, (_, i) => {
    // Steps of 60 degrees match the six rays of the snowflake, so each pair of twigs sits on an
    // arm.
    const arm = (i * Math.PI) / 3;
    // Draws a V that opens outward and has its tip on the arm. For the first arm this is M23.84
    // 11.57L32.00 17.00L40.16 11.57.
    return `M${point(arm - 0.38, 22)}L${point(arm, 15)}L${point(arm + 0.38, 22)}`;
  }).join('');
}
