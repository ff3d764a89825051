import { rectsIntersect } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { colorOfBlack } from '../../engines/paint/chosen-color';
import type { App } from '../../shell/app/app';
import {
  DIMENSION_KIND_LABELS,
  DIMENSION_STYLE,
  type DimensionKind,
  type DimensionNode,
  type DimensionStyle,
  dimensionStyle,
  dimensionsIn,
  isDimension,
  type LinearOrientation,
  type RadialMeasure,
  type StoredStyle,
} from './dimension-record';

/** Settings of the Dimension tool. */
export interface DimensionChoices {
  kind: DimensionKind;
  /** `auto` depends on where the dimension line is placed. */
  orient: 'auto' | LinearOrientation;
  radial: RadialMeasure;
  /** Whether new dimensions are attached to the objects that they measure. */
  associative: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    dimensionTool: Partial<DimensionChoices>;
    /** The style of new dimensions. */
    dimensionOptions: StoredStyle;
  }
}
declarePreferences({ dimensionTool: {}, dimensionOptions: {} });

const CHOICES: DimensionChoices = { kind: 'linear', orient: 'auto', radial: 'radius', associative: true };

export function dimensionToolSettings({ prefs }: Pick<App, 'prefs'>): DimensionChoices {
  return { ...CHOICES, ...prefs.get('dimensionTool') };
}

export function setDimensionToolSettings(app: App, patch: Partial<DimensionChoices>): void {
  app.prefs.set('dimensionTool', { ...dimensionToolSettings(app), ...patch });
  if (app.tool?.id === 'dimension') app.tool.status(dimensionToolHint(app));
  // Updates the panel, which shows these settings.
  app.editor?.emit('style');
}

const DIMENSION_TOOL_HINTS: Readonly<Record<DimensionKind, string>> = {
  linear:
    'Click two points, then click to place the dimension line | Drag between the points, or press on the last point and drag | Shift constrains to 45°',
  angular:
    'Click the corner, then a point on each arm, then click to place the arc | Shift constrains to 45°',
  radial:
    'Click a circle, or its center and then a point on it, then click to place the label | Shift constrains to 45°',
};

/** Returns the status bar hint for the Dimension tool. */
export function dimensionToolHint(app: Pick<App, 'prefs'>): string {
  const { kind } = dimensionToolSettings(app);
  return `${DIMENSION_KIND_LABELS[kind]}: ${DIMENSION_TOOL_HINTS[kind]} | Drag a selected dimension's points, line or label to edit it`;
}

type Reading = Pick<DimensionStyle, 'scale' | 'prefix' | 'suffix'>;

/**
 * The scale, prefix and suffix for the next dimension of a document, and the styles of all dimensions at the
 * time they were chosen.
 */
const nextReadings = new WeakMap<Document, { reading: Reading; known: Set<StoredStyle | undefined> }>();

/** Sets the scale, prefix and suffix for the next dimension of a document. */
export function setNextReading(doc: Document, { scale, prefix, suffix }: Reading): void {
  const known = new Set(dimensionsIn(doc).map(({ dim }) => dim));
  nextReadings.set(doc, { reading: { scale, prefix, suffix }, known });
}

/**
 * Returns the style of a new dimension. Scale, prefix and suffix belong to a drawing rather than to the
 * preferences. They are copied from the latest dimension on the same artboard, unless they have been set
 * since, as artboards may have different scales.
 */
export function newDimensionStyle({ prefs }: Pick<App, 'prefs'>, editor: Editor): DimensionStyle {
  const { doc } = editor;
  const dimensions = dimensionsIn(doc);
  const next = nextReadings.get(doc);
  const isNext = next && dimensions.every(({ dim }) => next.known.has(dim));
  const page = editor.artboard();
  const onPage = dimensions.findLast(({ p1 }) => page && rectsIntersect(page, { ...p1, w: 0, h: 0 }));
  const { scale, prefix, suffix } = isNext
    ? next.reading
    : dimensionStyle((onPage ?? dimensions.at(-1))?.dim);
  const style = { ...dimensionStyle(prefs.get('dimensionOptions')), scale, prefix, suffix };
  if (doc.root.colorMode !== 'CMYK') return style;
  // Thin lines and small text are hard to print in register with several inks, so CMYK documents use black
  // only.
  const black = colorOfBlack(100);
  for (const key of ['lineColor', 'textColor'] as const)
    if (style[key] === DIMENSION_STYLE[key] && !style[`${key}Fields`]) {
      style[key] = black.color;
      style[`${key}Fields`] = black;
    }
  return style;
}

/** Returns the selected dimensions that aren't locked, from bottom to top. */
export function selectedDimensions(editor: Editor | null): DimensionNode[] {
  if (!editor) return [];
  return editor
    .selectedNodes()
    .filter(isDimension)
    .filter(({ id }) => !editor.doc.isLocked(id));
}
