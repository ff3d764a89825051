import { isRecord } from '../../base/is-record';
import { clamp } from '../../base/numbers';
import { UserError } from '../../base/user-error';
import { type ColorCount, type ColorMap, clusterColorsLab } from '../../engines/color/palettes/recolor-maps';
import { hexToLab, type Lab, labToHex } from '../../engines/paint/color';
import { askChat, type GenerativeProvider } from '../service/access';
import { parseJsonAnswer } from '../service/answers';
import { cleanPrompt } from '../service/prompt-text';

/** Colours that go together, as `#rrggbb` in lower case, the most dominant first. */
export interface GeneratedPalette {
  name: string;
  colors: string[];
}

interface PaletteRequest {
  count?: number;
  /** How many colours each palette has. */
  colors?: number;
  /** What the artwork has now. */
  current?: readonly string[];
}

/** Has palettes made of a mood, a place or a theme. Fails with a sentence when none is of use. */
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

/** The sound palettes of an answer, whatever else is in it. */
export function normalizePalettes(answer: unknown, max = 8): GeneratedPalette[] {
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

/** `#rrggbb` in lower case, or null for what is no such colour. */
function normalizeHexColor(text: unknown): string | null {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(String(text).trim())?.[1].toLowerCase();
  if (!digits) return null;
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`;
}

/** How much of the differences in lightness within a group stays. */
const KEPT_CONTRAST = 0.8;
/** Shades never reach white or black, where they would all be one. */
const REACH = 0.92;
/** In L*. */
const LEAST_ROOM = 10;

/**
 * Gives the colours of artwork those of a palette, dark ones for dark ones. What looks alike gets one colour of the palette
 * in lighter and darker shades, so that shadows and highlights stay.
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

/** How a colour of the palette stands for each of a group: for the central one itself, for others as much lighter or darker. */
function shadesOf(color: string, center: string, members: readonly string[]): (member: string) => string {
  const middle = hexToLab(center).l;
  const steps = members.map(member => hexToLab(member).l - middle);
  const [lightest, darkest] = [Math.max(0, ...steps), Math.min(0, ...steps)];
  const own = hexToLab(color);
  // Beside white there has to be room for something lighter, if there is any, and beside black for something darker.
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

/** The colour in another lightness. Towards white and black it fades, as screens have no strong colours there. */
function shifted({ l, a, b }: Lab, by: number): Lab {
  const fade = by > 0 ? (100 - l - by) / (100 - l || 1) : (l + by) / (l || 1);
  return { l: l + by, a: a * fade, b: b * fade };
}
