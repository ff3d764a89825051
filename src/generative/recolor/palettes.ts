import { isRecord } from '../../base/is-record';
import { clamp } from '../../base/numbers';
import { UserError } from '../../base/user-error';
import { type ColorCount, type ColorMap, clusterColorsLab } from '../../engines/color/palettes/recolor-maps';
import { hexToLab, type Lab, labToHex } from '../../engines/paint/color';
import { askChat, type GenerativeProvider } from '../service/access';
import { parseJsonAnswer } from '../service/answers';
import { cleanPrompt } from '../service/prompt-text';

/** Matching colors as lowercase `#rrggbb`, the most dominant first. */
export interface GeneratedPalette {
  name: string;
  colors: string[];
}

interface PaletteRequest {
  count?: number;
  /** The number of colors in each palette. */
  colors?: number;
  /** The current colors of the artwork. */
  current?: readonly string[];
}

/** Generates palettes from a description. Throws if no usable palette is returned. */
export async function generatePalettes(
  provider: GenerativeProvider,
  prompt: string,
  { signal, ...request }: PaletteRequest & { signal?: AbortSignal } = {},
): Promise<GeneratedPalette[]> {
  const answer = await askChat(provider, buildPalettePrompt(prompt, request), { signal });
  const palettes = normalizePalettes(parseJsonAnswer(answer));
  if (!palettes.length) throw new UserError('No usable palettes came back. Try another description.');
  return palettes;
}

function buildPalettePrompt(
  prompt: string,
  { count = 4, colors = 5, current = [] }: PaletteRequest = {},
): string {
  return [
    `Create ${count} different color palettes inspired by: "${cleanPrompt(prompt)}".`,
    `Each palette has exactly ${colors} colors that work together, ordered from the most dominant to the least, with a range of light and dark values.`,
    current.length &&
      `They will recolor art whose current colors are ${current.slice(0, 12).join(', ')}; keep enough contrast between light and dark.`,
    'Give each palette a short evocative name of at most 3 words.',
    'Reply with only a JSON array like [{"name":"...","colors":["#rrggbb", ...]}] and no other text.',
  ]
    .filter(Boolean)
    .join('\n');
}

/** Returns the valid palettes in an answer. */
export function normalizePalettes(answer: unknown): GeneratedPalette[] {
  const max = 8;
  const palettes: GeneratedPalette[] = [];
  for (const element of Array.isArray(answer) ? answer : []) {
    if (palettes.length >= max) break;
    const { name, colors }: Record<string, unknown> = isRecord(element) ? element : { colors: element };
    const valid = Array.isArray(colors) ? colors.flatMap(color => normalizeHexColor(color) ?? []) : [];
    if (valid.length < 2) continue;
    const title = typeof name === 'string' && name ? name : `Palette ${palettes.length + 1}`;
    palettes.push({ name: title.slice(0, 40), colors: [...new Set(valid)].slice(0, 12) });
  }
  return palettes;
}

/** Returns a color as lowercase `#rrggbb`, or null if it is invalid. */
function normalizeHexColor(text: unknown): string | null {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(String(text).trim())?.[1].toLowerCase();
  if (!digits) return null;
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`;
}

/** The share of the lightness differences within a group that is kept. */
const KEPT_CONTRAST = 0.8;
/** Keeps shades away from pure white and black, where they would all look the same. */
const REACH = 0.92;
/** The minimum lightness range for shades, in L*. */
const LEAST_ROOM = 10;

/**
 * Maps the colors of artwork to a palette, from dark to light. Similar colors are mapped to shades of the
 * same palette color, so that shadows and highlights are kept.
 */
export function paletteColorMap(current: readonly ColorCount[], palette: readonly string[]): ColorMap {
  if (!current.length || !palette.length) return new Map();
  const { centers, assign } = clusterColorsLab(current, Math.min(palette.length, current.length));
  const lightness = (hex: string) => hexToLab(hex).l;
  const ranks = [...centers.keys()].sort((a, b) => lightness(centers[a]) - lightness(centers[b]));
  const colors = palette
    .slice(0, centers.length)
    .map(color => color.toLowerCase())
    .sort((a, b) => lightness(a) - lightness(b));
  const map: ColorMap = new Map();
  for (const [rank, cluster] of ranks.entries()) {
    const members = current
      .map(({ color }) => color.toLowerCase())
      .filter(each => assign.get(each) === cluster);
    const shade = shadesOf(colors[rank], centers[cluster], members);
    for (const member of members) map.set(member, shade(member));
  }
  return map;
}

/** Returns a function that maps a group's colors to shades of `color`, and the central one to `color`. */
function shadesOf(color: string, center: string, members: readonly string[]): (member: string) => string {
  const middle = hexToLab(center).l;
  const steps = members.map(member => hexToLab(member).l - middle);
  const [lightest, darkest] = [Math.max(0, ...steps), Math.min(0, ...steps)];
  const own = hexToLab(color);
  // If the group has lighter or darker members, the color needs some distance from white or black.
  const l = clamp(own.l, darkest && LEAST_ROOM, 100 - (lightest && LEAST_ROOM));
  const base = l === own.l ? own : shifted(own, l - own.l);
  const fitting = (room: number, most: number) => Math.min(KEPT_CONTRAST, (REACH * room) / (most || 1));
  const lighter = fitting(100 - l, lightest);
  const darker = fitting(l, -darkest);
  return member => {
    const step = hexToLab(member).l - middle;
    if (member === center && base === own) return color;
    return labToHex(shifted(base, step * (step > 0 ? lighter : darker)));
  };
}

/** Changes a color's lightness and fades it toward white and black, where screens have no strong colors. */
function shifted({ l, a, b }: Lab, by: number): Lab {
  const fade = by > 0 ? (100 - l - by) / (100 - l || 1) : (l + by) / (l || 1);
  return { l: l + by, a: a * fade, b: b * fade };
}
