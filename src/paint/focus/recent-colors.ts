import { plug } from '../../base/plug';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';
import { panelEdits } from '../../editing/operations/panel-edits';
import { chosenColor } from '../../engines/paint/chosen-color';
import { isHexColor, normalizeHex } from '../../engines/paint/color';
import type { PickedColor } from '../../engines/paint/picker-color';
import { swatchById } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { applyColorToFocusedPaint } from './focused-paint';
import './recent-colors.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Most recent first. */
    recentColors: string[];
  }
}
declarePreferences({ recentColors: [] });

const MOST_COLORS = 10;
/** Delay in milliseconds before colors are stored, so that a drag stores them only once. */
const STORE_DELAY = 300;

/** Colors that are not stored yet. */
let unstored: { app: App; colors: string[]; timer: ReturnType<typeof setTimeout> } | null = null;
let lastEdit: string | null = null;
/**
 * The CMYK values or swatch of each recent color, by hex code. Not stored, because a later session may use
 * another profile.
 */
const mixedAs = new Map<string, PickedColor>();

/** Returns the last applied colors, most recent first. */
export function recentColorsOf(app: App): readonly string[] {
  if (unstored?.app === app) return unstored.colors;
  const stored = app.prefs
    .get('recentColors')
    .filter(color => typeof color === 'string' && isHexColor(color));
  return stored.slice(0, MOST_COLORS);
}

/** Adds a color to the front of the list. Within one continuous edit it replaces the previous color. */
function addRecentColor(app: App, chosen: PickedColor, coalesce: string | null = null): void {
  if (!isHexColor(chosen.color)) return;
  const hex = normalizeHex(chosen.color);
  const known = recentColorsOf(app);
  const others = coalesce && coalesce === lastEdit ? known.slice(1) : known;
  lastEdit = coalesce;
  const colors = [hex, ...others.filter(each => each !== hex)].slice(0, MOST_COLORS);
  const { swatchId } = chosen;
  mixedAs.set(hex, { ...chosenColor(chosen), ...(swatchId && { swatchId }) });
  for (const each of mixedAs.keys()) if (!colors.includes(each)) mixedAs.delete(each);
  if (colors.length === known.length && colors.every((each, i) => each === known[i])) return;
  if (unstored) clearTimeout(unstored.timer);
  if (unstored && unstored.app !== app) storeColors();
  unstored = { app, colors, timer: setTimeout(storeColors, STORE_DELAY) };
}

/** Records every solid color that is applied to artwork. */
export function installRecentColors(app: App): void {
  app.own(
    plug(panelEdits, (_editor, kind, patch, _label, coalesce) => {
      if (kind === 'style') recordColors(app, patch, coalesce);
    }),
  );
}

/** A row of buttons that apply the recent colors to the focused paint. */
export function recentColorsStrip(app: App): { el: HTMLElement; refresh(): void } {
  const cells = buildElement('div.recent-color-cells');
  let shown: readonly string[] | null = null;
  const refresh = (): void => {
    const colors = recentColorsOf(app);
    if (shown?.length === colors.length && colors.every((color, i) => color === shown![i])) return;
    shown = colors;
    cells.replaceChildren(
      ...colors.map(color =>
        buildElement('button.color-cell', {
          type: 'button',
          'aria-label': `Recent color ${color.toUpperCase()}`,
          'data-tip': color.toUpperCase(),
          style: { background: color },
          onclick: () => app.editor && applyColorToFocusedPaint(app.editor, asChosen(app.editor, color)),
        }),
      ),
      ...Array.from({ length: MOST_COLORS - colors.length }, () => buildElement('span.color-cell.empty')),
    );
  };
  refresh();
  const el = buildElement(
    'div.recent-colors',
    { role: 'group', 'aria-label': 'Recent colors' },
    buildElement('span.recent-colors-label', { 'aria-hidden': 'true' }, 'Recent Colors'),
    cells,
  );
  return { el, refresh };
}

/**
 * Returns a recent color as it was chosen. The link to its swatch is kept only if the swatch still has this
 * color.
 */
function asChosen({ doc }: Editor, color: string): PickedColor {
  const { swatchId, ...plain } = mixedAs.get(color) ?? { color };
  const swatch = swatchById(doc, swatchId);
  const isStillThat =
    swatch?.global && swatch.paint.type === 'solid' && swatch.paint.color.toLowerCase() === color;
  return isStillThat ? { ...plain, swatchId } : plain;
}

function recordColors(app: App, patch: StylePatch, coalesce?: string | null): void {
  for (const key of ['fill', 'stroke'] as const) {
    const paint = patch[key];
    if (paint?.type === 'solid') addRecentColor(app, paint, coalesce ? `${key}:${coalesce}` : null);
  }
}

function storeColors(): void {
  const waiting = unstored;
  unstored = null;
  if (!waiting) return;
  clearTimeout(waiting.timer);
  waiting.app.prefs.set('recentColors', waiting.colors);
}
