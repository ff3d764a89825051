/*
 * Translates the user's choices into the two inputs of vector generation: the text prompt for the
 * picture and the options for tracing it. Both functions look up the same content type and color
 * ids, so the picture asked for and the way it is traced agree. For instance, the types whose
 * phrase asks for a white background are also traced with `ignoreWhite`. Style and reference
 * affect only the prompt, while detail affects only the tracing.
 */
import type { TraceOptions } from '../../engines/tracing/trace-options';
import { cleanPrompt, optionById, type Proportion } from '../service/prompt-text';

/** An option for the user, and the phrase that it adds to the prompt. */
export interface PromptOption {
  id: string;
  label: string;
  phrase: string;
}

/**
 * The ids also select a row of tracing options. A type added here without a row in `TRACE_ROWS` is
 * traced like a subject.
 */
export const CONTENT_TYPES: readonly PromptOption[] = [
  {
    id: 'subject',
    label: 'Subject',
    phrase:
      'one isolated subject, centered, on a plain pure white background, no ground shadow, nothing else in the picture',
  },
  {
    id: 'scene',
    label: 'Scene',
    phrase: 'a complete scene with a background that fills the whole frame edge to edge',
  },
  {
    id: 'icon',
    label: 'Icon',
    phrase:
      'a single simple bold icon, centered, on a plain pure white background, very few shapes and colors, no text',
  },
  {
    id: 'pattern',
    label: 'Pattern',
    phrase:
      'a seamless repeating pattern tile: motifs spread evenly over the whole square, edge to edge, motifs that cross an edge continue on the opposite edge, no border, no frame',
  },
];

/**
 * An empty phrase, as in the first entry, leaves the style sentence out of the prompt.
 */
export const STYLE_OPTIONS: readonly PromptOption[] = [
  { id: 'none', label: 'Any style', phrase: '' },
  {
    id: 'flat',
    label: 'Flat',
    phrase: 'flat vector illustration, solid color shapes, no gradients, no texture',
  },
  {
    id: 'line',
    label: 'Line art',
    phrase: 'clean black line art with even stroke weight, no fills, no shading',
  },
  {
    id: 'geometric',
    label: 'Geometric',
    phrase: 'built from simple geometric shapes, circles, triangles and rectangles, crisp edges',
  },
  {
    id: 'hand',
    label: 'Hand drawn',
    phrase: 'hand drawn look with slightly uneven organic outlines, flat colors',
  },
  {
    id: 'retro',
    label: 'Retro',
    phrase: 'retro mid-century poster style, limited muted palette, bold simple shapes',
  },
  {
    id: 'minimal',
    label: 'Minimal',
    phrase: 'minimal design, as few shapes as possible, generous negative space',
  },
  {
    id: 'isometric',
    label: 'Isometric',
    phrase: 'isometric 3D view with flat shaded faces, crisp edges',
  },
  {
    id: 'sticker',
    label: 'Sticker',
    phrase: 'die-cut sticker style with a thick white outline around the subject, bold flat colors',
  },
  { id: 'papercut', label: 'Paper cut', phrase: 'layered paper cut-out style, stacked flat layers' },
];

/** `colors` limits the number of traced colors. */
export const COLOR_PALETTE_OPTIONS: readonly (PromptOption & { colors?: number })[] = [
  { id: 'full', label: 'Full color', phrase: '' },
  {
    id: 'limited',
    label: 'Few colors',
    phrase: 'a limited palette of at most five flat colors',
    colors: 5,
  },
  { id: 'mono', label: 'Black and white', phrase: 'black and white only, no gray', colors: 2 },
  { id: 'pastel', label: 'Pastel', phrase: 'soft pastel colors' },
  { id: 'vivid', label: 'Vivid', phrase: 'bright saturated colors with strong contrast' },
];

/** The style that new artwork should match. */
export interface StyleReference {
  /**
   * The prompt mentions only the first eight.
   */
  colors: string[];
  /**
   * Cut to 400 characters in the prompt.
   */
  description: string;
}

/** The settings of a request, except for the number of pictures. */
export interface GenerationSettings {
  prompt: string;
  /** An id from `CONTENT_TYPES`, `STYLE_OPTIONS` or `COLOR_PALETTE_OPTIONS`. */
  contentType: string;
  style: string;
  color: string;
  /** 1 to 3. */
  detail: number;
  /**
   * With null, the prompt has neither a style to match nor a palette to use.
   */
  reference: StyleReference | null;
  /**
   * The aspect ratio requested from the service, which can differ from that of `place`.
   */
  ratio: Proportion;
  /** The aspect ratio of the area to fill. The picture is cropped to it. */
  place?: Proportion;
}

/** Returns the complete prompt for a picture. */
export function buildImagePrompt({
  prompt,
  contentType,
  style,
  color,
  reference,
}: GenerationSettings): string {
  // If nothing is left after cleaning, a general sentence takes the place of the description, so
  // the prompt always starts with a subject.
  const text = cleanPrompt(prompt);
  const stylePhrase = optionById(STYLE_OPTIONS, style).phrase;
  const colorPhrase = optionById(COLOR_PALETTE_OPTIONS, color).phrase;
  const { description = '', colors = [] } = reference ?? {};
  // Parts that don't apply become an empty string or 0, and the filter drops them before joining.
  // With any style, full color and no reference, three sentences remain: the description, the
  // content type and the closing rule about the vector look.
  return [
    text ? `${text}.` : 'Something pleasant and simple.',
    `${optionById(CONTENT_TYPES, contentType).phrase}.`,
    stylePhrase && `Style: ${stylePhrase}.`,
    colorPhrase && `Colors: ${colorPhrase}.`,
    description && `Match this visual style: ${description.slice(0, 400)}.`,
    colors.length && `Use this color palette: ${colors.slice(0, 8).join(', ')}.`,
    'Vector graphic look: clean flat shapes with crisp edges and no photographic texture, no noise, no text, no watermark, no signature.',
  ]
    .filter(Boolean)
    .join(' ');
}

/** The tracing options for a content type. Arrays have the values for low, medium and high detail. */
interface TraceRow {
  /**
   * The three values are read by the same index as those of `noise` and `detail`, so each array
   * needs exactly three entries.
   */
  colors: readonly number[];
  noise: readonly number[];
  paths: number;
  corners: number;
  ignoreWhite: boolean;
  detail: readonly number[];
}

/**
 * Serves the `subject` type, which has no entry in the map below, and any id that the map doesn't
 * know.
 */
const SUBJECT: TraceRow = {
  colors: [6, 10, 16],
  noise: [44, 22, 10],
  detail: [1, 1, 2],
  paths: 74,
  corners: 70,
  ignoreWhite: true,
};
const TRACE_ROWS = new Map<string, TraceRow>([
  [
    'icon',
    {
      colors: [3, 5, 7],
      noise: [64, 36, 20],
      detail: [1, 1, 1],
      paths: 72,
      corners: 82,
      ignoreWhite: true,
    },
  ],
  [
    'scene',
    {
      colors: [8, 14, 24],
      noise: [48, 24, 12],
      detail: [1, 2, 2],
      paths: 70,
      corners: 66,
      ignoreWhite: false,
    },
  ],
  [
    'pattern',
    {
      colors: [5, 8, 12],
      noise: [40, 24, 14],
      detail: [1, 1, 1],
      paths: 72,
      corners: 72,
      ignoreWhite: false,
    },
  ],
]);

/** Returns the tracing options for a picture made with these settings. */
export function vectorTraceOptions({
  contentType,
  detail,
  color,
}: Pick<GenerationSettings, 'contentType' | 'detail' | 'color'>): Partial<TraceOptions> {
  const row = TRACE_ROWS.get(contentType) ?? SUBJECT;
  // Rounds and limits the detail, then makes it an array index: 2.6 becomes 3 and reads index 2,
  // while 0 becomes 1 and reads index 0.
  const level = Math.min(3, Math.max(1, Math.round(detail))) - 1;
  const { paths, corners, ignoreWhite } = row;
  const common = { corners, ignoreWhite, noise: row.noise[level], detail: row.detail[level] };
  const palette = optionById(COLOR_PALETTE_OPTIONS, color);
  // Black and white uses a threshold instead of a number of colors, and a `paths` value 6 above
  // that of the row, such as 80 for a subject.
  if (palette.id === 'mono') return { ...common, mode: 'bw', threshold: 140, paths: paths + 6 };
  // A palette with a limit can only exceed the row's number by one. With few colors at low detail,
  // a subject gets min(5, 6 + 1) = 5 and an icon min(5, 3 + 1) = 4. Palettes without a limit use
  // the row's number.
  const colors = row.colors[level];
  // The `limited` palette here is a tracing option that applies to every color trace, not the "Few
  // colors" entry with the same id.
  return {
    ...common,
    mode: 'color',
    palette: 'limited',
    method: 'abutting',
    paths,
    colors: palette.colors ? Math.min(palette.colors, colors + 1) : colors,
  };
}
