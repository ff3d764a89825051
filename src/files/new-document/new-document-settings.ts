/*
 * Holds the presets and choices of the new document form, and turns what was typed into checked
 * settings. Validation reads lengths in the chosen unit, converts them to points and stops at the
 * first bad field, so later steps can rely on earlier ones. Artboard positions are computed
 * separately from the size and layout settings. Recent presets are compared by a key made from
 * name, size and unit. All functions are pure: they return new values and leave their arguments
 * unchanged.
 */
import { isFiniteNumber, roundTo } from '../../base/numbers';
import { artboardGap, LEAST_ARTBOARD_GAP } from '../../core/document/artboard-gap';
import type { Sides } from '../../core/document/node';
import { evaluateExpression, formatLength, mmToPt, parseLength, UNITS } from '../../core/document/units';

export type ColorMode = 'RGB' | 'CMYK';
export type PreviewMode = 'default' | 'pixel';
export type ArtboardLayout = 'gridRow' | 'gridCol' | 'row' | 'col';

/** How to arrange several artboards. */
export interface LayoutSettings {
  layout?: ArtboardLayout;
  /** In points. */
  spacing?: number;
  /** Artboards per row, or per column for `gridCol`. 0 chooses automatically. */
  columns?: number;
  /** Right to left. */
  rtl?: boolean;
}

/** A preset that is built in, recent, or saved. Lengths are in points and shown in `units`. */
export interface DocumentPreset extends LayoutSettings {
  name: string;
  width: number;
  height: number;
  units: string;
  colorMode?: ColorMode;
  /**
   * A single number or some of the sides. Checked settings narrow this to all four sides.
   */
  bleed?: number | Partial<Sides>;
  artboards?: number;
  rasterResolution?: number;
  previewMode?: PreviewMode;
}

/** Checked settings for a new document. */
export interface DocumentSettings extends DocumentPreset {
  colorMode: ColorMode;
  bleed: Sides;
  artboards: number;
  rasterResolution: number;
  previewMode: PreviewMode;
}

/** Unchecked input from the form. Numbers are accepted as well as text. */
export interface DocumentInput {
  name?: unknown;
  width?: unknown;
  height?: unknown;
  artboards?: unknown;
  spacing?: unknown;
  columns?: unknown;
  /**
   * Each side is checked by itself, and a missing or blank side counts as 0.
   */
  bleed?: Partial<Record<keyof Sides, unknown>>;
  units?: unknown;
  colorMode?: unknown;
  rasterResolution?: unknown;
  previewMode?: unknown;
  layout?: unknown;
  rtl?: unknown;
}

/**
 * Tells the form which input an error belongs to. Each bleed side has its own name, such as
 * `bleed-left`.
 */
export type DocumentInputField =
  'name' | 'width' | 'height' | 'artboards' | `bleed-${keyof Sides}` | 'spacing' | 'columns';

/**
 * Test `ok` first: only a success has `value`, and only a failure has `field` and `message`.
 */
export type Validation =
  { ok: true; value: DocumentSettings } | { ok: false; field: DocumentInputField; message: string };

/**
 * Must stay above the preset table, which calls it while the module loads.
 */
const inToPt = (inches: number): number => inches * 72;

export const NEW_DOCUMENT_CATEGORIES = [
  { id: 'recent', label: 'Recent' },
  { id: 'saved', label: 'Saved' },
  { id: 'mobile', label: 'Mobile' },
  { id: 'web', label: 'Web' },
  { id: 'print', label: 'Print' },
  { id: 'film', label: 'Film & Video' },
  { id: 'art', label: 'Art & Illustration' },
] as const;

export type DocumentCategory = (typeof NEW_DOCUMENT_CATEGORIES)[number]['id'];

/**
 * Pixels are stored as points one to one, so a phone 390 px wide is 390 pt wide.
 */
const px = (name: string, width: number, height: number): DocumentPreset => ({
  name,
  width,
  height,
  units: 'px',
});
/**
 * Takes inches and stores points: Letter, 8.5 x 11, becomes 612 x 792.
 */
const inches = (name: string, width: number, height: number): DocumentPreset => ({
  name,
  width: inToPt(width),
  height: inToPt(height),
  units: 'in',
});
const mm = (name: string, width: number, height: number): DocumentPreset => ({
  name,
  width: mmToPt(width),
  height: mmToPt(height),
  units: 'mm',
});
/**
 * The `bleed` key is added only when a value is given, so other print presets don't carry an
 * undefined one. A bleed is in points already, such as 0.125 in = 9.
 */
const printed = (preset: DocumentPreset, bleed?: number): DocumentPreset => ({
  ...preset,
  colorMode: 'CMYK',
  ...(bleed !== undefined && { bleed }),
});

/**
 * Recent and saved presets belong to the user, so the type leaves these two categories out. A
 * lookup by category has to handle them first.
 */
export const NEW_DOCUMENT_PRESETS: Readonly<
  Record<Exclude<DocumentCategory, 'recent' | 'saved'>, readonly DocumentPreset[]>
> = {
  mobile: [
    px('Phone', 390, 844),
    px('Phone Large', 430, 932),
    px('Phone Compact', 375, 667),
    px('Android Phone', 360, 800),
    px('Tablet', 820, 1180),
    px('Tablet Large', 1024, 1366),
    px('Android Tablet', 800, 1280),
    px('Watch', 198, 242),
  ],
  web: [
    px('Web', 1920, 1080),
    px('Web Large', 1440, 900),
    px('Web Medium', 1366, 768),
    px('Web Small', 1280, 800),
    px('Web Minimum', 1024, 768),
    px('Banner', 1200, 628),
    px('Social Post', 1080, 1350),
    px('Story', 1080, 1920),
  ],
  print: [
    printed(inches('Letter', 8.5, 11)),
    printed(inches('Legal', 8.5, 14)),
    printed(inches('Tabloid', 11, 17)),
    printed(mm('A5', 148, 210)),
    printed(mm('A4', 210, 297)),
    printed(mm('A3', 297, 420)),
    printed(inches('Business Card', 3.5, 2), inToPt(0.125)),
    printed(inches('Postcard', 6, 4), inToPt(0.125)),
  ],
  film: [
    px('HD 720p', 1280, 720),
    px('HD 1080p', 1920, 1080),
    px('UHD 4K', 3840, 2160),
    px('Cinema 4K', 4096, 2160),
    px('Square Video', 1080, 1080),
    px('Vertical Video', 1080, 1920),
  ],
  art: [
    px('Square', 1080, 1080),
    px('Icon', 512, 512),
    inches('Poster 18 x 24', 18, 24),
    inches('Poster 24 x 36', 24, 36),
    inches('Art Print 8 x 10', 8, 10),
    inches('Art Print 11 x 14', 11, 14),
    px('Sketch', 1600, 1200),
  ],
};

export const UNIT_OPTIONS = ['px', 'pt', 'pc', 'in', 'mm', 'cm'].map(value => ({
  value,
  label: UNITS[value].label,
}));

export const DOCUMENT_COLOR_MODES = [
  { value: 'RGB', label: 'RGB Color' },
  { value: 'CMYK', label: 'CMYK Color' },
] as const;

export const ARTBOARD_LAYOUTS = [
  { value: 'gridRow', label: 'Grid by Row' },
  { value: 'gridCol', label: 'Grid by Column' },
  { value: 'row', label: 'Arrange by Row' },
  { value: 'col', label: 'Arrange by Column' },
] as const;

export const PREVIEW_MODES = [
  { value: 'default', label: 'Default' },
  { value: 'pixel', label: 'Pixel' },
] as const;

/** Lengths are in points. */
export const DOCUMENT_LIMITS = { minSize: 1, maxSize: 16383, maxArtboards: 1000, maxBleed: 72 } as const;

/**
 * Also the order in which bleeds are checked, so with several bad sides the top one is reported
 * first.
 */
export const SIDES = ['top', 'bottom', 'left', 'right'] as const;

/** Converts input to settings, or returns the first invalid field with an error message. */
export function validateNewDocument(input: DocumentInput): Validation {
  const { minSize, maxSize, maxArtboards, maxBleed } = DOCUMENT_LIMITS;
  const wrong = (field: DocumentInputField, message: string): Validation => ({ ok: false, field, message });
  // Looks at own keys only, so an inherited name such as `toString` doesn't pass as a unit. An
  // unknown unit becomes points without an error.
  const units = Object.hasOwn(UNITS, String(input.units)) ? String(input.units) : 'pt';
  // Numbers become text too and are read in the form's unit: 8.5 with inches gives 612 pt, not 8.5
  // pt. Text with a unit of its own, such as "0.5 pt", keeps that unit. The fallback to an empty
  // text avoids reading the word "undefined".
  const length = (value: unknown) => parseLength(String(value ?? ''), units);

  const name = String(input.name ?? '').trim();
  if (!name) return wrong('name', 'Enter a name for the document.');
  const [width, height] = [length(input.width), length(input.height)];
  // The limit in inches is rounded down for the message: 16383 / 72 is about 227.5.
  const sizeRule = `must be between ${minSize} pt and ${maxSize} pt (227 in).`;
  if (!isWithin(width, minSize, maxSize)) return wrong('width', `Width ${sizeRule}`);
  if (!isWithin(height, minSize, maxSize)) return wrong('height', `Height ${sizeRule}`);
  // Accepts sums, so "2+3" is 5. Only a missing value means 1; an empty text goes on to the check
  // and is refused.
  const artboards = evaluateExpression(String(input.artboards ?? 1));
  if (!Number.isInteger(artboards) || !isWithin(artboards, 1, maxArtboards))
    return wrong('artboards', `Number of artboards must be a whole number from 1 to ${maxArtboards}.`);

  const bleed: Sides = { top: 0, bottom: 0, left: 0, right: 0 };
  for (const side of SIDES) {
    const text = input.bleed?.[side];
    // Blank is tested before parsing, so a cleared field means no bleed and not an error.
    bleed[side] = isEmpty(text) ? 0 : length(text);
    if (!isWithin(bleed[side], 0, maxBleed))
      return wrong(`bleed-${side}`, `Bleed must be between 0 and ${maxBleed} pt (1 in).`);
  }

  // Stays empty for a single artboard, so the spread below adds no layout keys to the result.
  const layout: LayoutSettings = {};
  if (artboards > 1) {
    // The automatic gap depends on the bleeds, so these must be filled in and checked before this
    // point. A typed 0 isn't empty and is kept as a real spacing.
    layout.spacing = isEmpty(input.spacing) ? artboardGap({ bleed, units }) : length(input.spacing);
    if (!isWithin(layout.spacing, 0, maxSize))
      return wrong('spacing', `Spacing must be between 0 and ${maxSize} pt.`);
    // 0 is a valid answer here and leaves the choice to `artboardLayout`.
    layout.columns = isEmpty(input.columns) ? 0 : evaluateExpression(String(input.columns));
    if (!Number.isInteger(layout.columns) || !isWithin(layout.columns, 0, maxArtboards))
      return wrong('columns', 'Enter a whole number of columns (0 picks one).');
    layout.layout = oneOf(ARTBOARD_LAYOUTS, input.layout, 'gridRow');
    layout.rtl = !!input.rtl;
  }

  // The resolution, color mode and preview mode never cause an error. A value that is out of range
  // or unknown is replaced by the default, so 5000 gives 72.
  const resolution = Number(input.rasterResolution ?? 72);
  const value = {
    name,
    width,
    height,
    units,
    artboards,
    bleed,
    colorMode: oneOf(DOCUMENT_COLOR_MODES, input.colorMode, 'RGB'),
    rasterResolution: isWithin(resolution, 72, 2400) ? resolution : 72,
    previewMode: oneOf(PREVIEW_MODES, input.previewMode, 'default'),
    ...layout,
  };
  return { ok: true, value };
}

/** Returns the positions of artboards of equal size. */
export function artboardLayout(
  count: number,
  width: number,
  height: number,
  { layout = 'gridRow', spacing = LEAST_ARTBOARD_GAP, columns = 0, rtl = false }: LayoutSettings = {},
): { x: number; y: number }[] {
  // The automatic count makes the grid about square: 5 artboards give 3. A count below 1 is raised
  // to 1, since the cells below are found by dividing by it. For `gridCol` it is the number of
  // rows in a column.
  const n = columns > 0 ? Math.max(1, Math.round(columns)) : Math.max(1, Math.ceil(Math.sqrt(count)));
  const cells = Array.from({ length: count }, (_, i): [column: number, row: number] => {
    // A single row or column ignores the column count.
    if (layout === 'row') return [i, 0];
    if (layout === 'col') return [0, i];
    // With n = 3, artboard 4 is in column 1 of row 1 in both grids, but artboard 3 starts a new
    // row in one and a new column in the other.
    return layout === 'gridCol' ? [Math.floor(i / n), i % n] : [i % n, Math.floor(i / n)];
  });
  // Right to left mirrors within the columns really used, so x never goes below 0 for valid sizes.
  // Starting from 0 also covers an empty list.
  const last = cells.reduce((max, [column]) => Math.max(max, column), 0);
  return cells.map(([column, row]) => ({
    x: (rtl ? last - column : column) * (width + spacing),
    y: row * (height + spacing),
  }));
}

/** Returns a text such as "8.5 x 11 in". */
export function presetSizeLabel({ width, height, units }: DocumentPreset): string {
  // Whole numbers are enough for these small units. Inches, for example, need decimals to show
  // 8.5.
  const digits = ['px', 'pt', 'mm'].includes(units) ? 0 : 2;
  const side = (points: number) => formatLength(points, units, { suffix: false, digits });
  return `${side(width)} x ${side(height)} ${units}`;
}

/** Presets with the same key count as the same list entry. */
export function presetKey({ name, width, height, units }: DocumentPreset): string {
  // Sizes are compared to a hundredth of a point, which hides rounding noise from unit conversion.
  // Color mode, bleed and artboards are not part of the key, so presets that differ only in these
  // replace each other.
  return `${name}|${roundTo(width * 100, 0)}|${roundTo(height * 100, 0)}|${units}`;
}

/**
 * A square counts as portrait.
 */
export function orientationOf(width: number, height: number): 'landscape' | 'portrait' {
  return width > height ? 'landscape' : 'portrait';
}

/** Puts a preset at the start of the list and removes an older one with the same key. */
export function pushRecentPreset(
  list: readonly DocumentPreset[] | null | undefined,
  preset: DocumentPreset,
  limit = 12,
): DocumentPreset[] {
  const key = presetKey(preset);
  // A list that is missing or isn't an array counts as empty, and empty entries are dropped, since
  // `presetKey` would throw on them.
  const others = (Array.isArray(list) ? list : []).filter(each => each && presetKey(each) !== key);
  // The cut comes after the new preset is put in front, so the oldest entries are the ones lost.
  return [preset, ...others].slice(0, limit);
}

/**
 * 0 is not empty, which lets a typed 0 differ from a blank field.
 */
const isEmpty = (value: unknown) => value == null || String(value).trim() === '';

/**
 * Both ends are allowed. NaN and infinite values fail, so an unusable number ends in the normal
 * error message.
 */
const isWithin = (value: number, min: number, max: number) =>
  isFiniteNumber(value) && value >= min && value <= max;

/**
 * Compares strictly and returns the option's own value, which turns unknown input into a typed
 * one.
 */
function oneOf<T>(options: readonly { value: T }[], value: unknown, otherwise: T): T {
  return options.find(option => option.value === value)?.value ?? otherwise;
}
