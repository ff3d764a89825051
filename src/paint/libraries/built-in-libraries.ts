/*
 * Builds the built-in swatch libraries from compact text lists when the module loads. Both helpers
 * use the same parser: one turns each pair into a solid swatch, the other turns each pair into a
 * gradient stop. Names come from the menu module, which imports this one only on demand and finds
 * a library by its id, so each id there needs an entry here.
 */
import type { GradientPaint } from '../../core/document/paint-types';
import { BUILTIN_LIBRARY_NAMES } from './library-menu';
import type { LibrarySwatch, SwatchLibrary } from './library-swatch';

/** In menu order. */
export const BUILTIN_SWATCH_LIBRARIES: readonly SwatchLibrary[] = [
  colors(
    'earth',
    'Clay #a0522d, Terracotta #c66b3d, Rust #8b3a1a, Ochre #c8962e, Sandstone #d8b98a, Umber #635147,',
    'Moss #6b7d3a, Olive Grove #55613a, Fern #4f7942, Bark #4a3728, Slate Rock #5f6b73, River Stone #8a8d84',
  ),
  colors(
    'pastels',
    'Blush #f8c8d0, Peach Cream #ffd8b8, Butter #fff2b3, Mint #c7f0d8, Seafoam #b8ebe4, Baby Blue #bfdcf5,',
    'Periwinkle #c9c9f2, Lilac #dcc6f0, Rose Quartz #f2c6de, Pistachio #d9ecb8',
  ),
  colors(
    'neutrals',
    'Paper #faf8f3, Linen #efe9df, Oat #ddd3c2, Stone #c2b9ab, Greige #a39b8f, Taupe #857a6e,',
    'Charcoal #3f3d3a, Ink #1e1f22, Cool Gray #9aa1a9, Fog #d6dadf',
  ),
  colors(
    'brights',
    'Signal Red #ff2d3c, Tangerine #ff7a00, Sunflower #ffd400, Electric Lime #a6ff00, Vivid Green #00d26a,',
    'Aqua Pop #00e0d0, Bright Azure #0095ff, Ultramarine #3a3aff, Hot Violet #9b30ff, Fuchsia Pop #ff2ed1',
  ),
  colors(
    'skin',
    'Tone 1 #f6dcc8, Tone 2 #efc8aa, Tone 3 #e2b08c, Tone 4 #d09a72, Tone 5 #b97f58, Tone 6 #9c6644,',
    'Tone 7 #7d4f33, Tone 8 #5e3a26, Tone 9 #46291b, Tone 10 #2f1c13',
  ),
  {
    id: 'metals',
    name: BUILTIN_LIBRARY_NAMES.metals,
    swatches: [
      metal('Gold Leaf', '0 #8a6623, 0.3 #f6e27a, 0.55 #c9a13b, 0.8 #f8eaa0, 1 #8a6623'),
      metal('Silver Sheen', '0 #8e9196, 0.35 #f2f3f5, 0.6 #a9adb3, 1 #e1e3e6'),
      metal('Copper Tone', '0 #7a3a1a, 0.4 #e0915c, 0.7 #b0592e, 1 #f0b48a'),
      metal('Bronze Cast', '0 #5b3d1e, 0.45 #c8975a, 1 #6e4a26'),
      metal('Brushed Steel', '0 #5d646c, 0.5 #c9ced4, 1 #6c737b', { angle: 90 }),
      metal('Chrome Ball', '0 #ffffff, 0.45 #b9bec5, 1 #30343a', { type: 'radial' }),
    ],
  },
];

/**
 * A function declaration on purpose, like the two below: the list above calls them while the
 * module loads, and a const arrow function would not be initialized yet.
 */
function colors(id: keyof typeof BUILTIN_LIBRARY_NAMES, ...lines: string[]): SwatchLibrary {
  // Each line but the last must end with a comma. Without the one after "Umber #635147", the
  // joined text would yield a single swatch named "Umber #635147 Moss".
  const swatches = pairs(lines.join(' ')).map(
    ([name, color]): LibrarySwatch => ({ name, paint: { type: 'solid', color } }),
  );
  return { id, name: BUILTIN_LIBRARY_NAMES[id], swatches };
}

function metal(
  name: string,
  stops: string,
  { type = 'linear', angle = 0 }: Partial<Pick<GradientPaint, 'type' | 'angle'>> = {},
): LibrarySwatch {
  // The offset takes the place of the name in a pair, so "0.3 #f6e27a" becomes a stop at 0.3.
  const paint = {
    type,
    angle,
    stops: pairs(stops).map(([offset, color]) => ({ offset: Number(offset), color, opacity: 1 })),
  };
  return { name, paint };
}

/** Parses a list of "name value" entries, separated by commas. */
function pairs(list: string): [string, string][] {
  return list.split(/,\s*/).map(entry => {
    // Splits at the last space because names can contain spaces: "Olive Grove #55613a" gives
    // "Olive Grove" and "#55613a".
    const at = entry.lastIndexOf(' ');
    return [entry.slice(0, at), entry.slice(at + 1)];
  });
}
