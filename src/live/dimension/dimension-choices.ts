import type { Document } from '../../core/document/document';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { colorOfBlack } from '../../paint/model/chosen-color';
import type { App } from '../../shell/app/app';
import {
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

/** What the Dimension tool draws. */
export interface DimensionChoices {
  kind: DimensionKind;
  /** `auto` goes by where the dimension is placed. */
  orient: 'auto' | LinearOrientation;
  radial: RadialMeasure;
  /** New dimensions hold on to what they measure. */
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
}

/**
 * The style of a new dimension. What belongs to one drawing and not to a person's taste, its scale and the texts around
 * figures, comes from the latest dimension of the same document.
 */
export function newDimensionStyle({ prefs }: Pick<App, 'prefs'>, doc: Document): DimensionStyle {
  const { scale, prefix, suffix } = dimensionStyle(dimensionsIn(doc).at(-1)?.dim);
  const style = { ...dimensionStyle(prefs.get('dimensionOptions')), scale, prefix, suffix };
  if (doc.root.colorMode !== 'CMYK') return style;
  // Thin lines and small figures of several inks never lie on each other exactly.
  const black = colorOfBlack(100);
  for (const key of ['lineColor', 'textColor'] as const)
    if (style[key] === DIMENSION_STYLE[key] && !style[`${key}Fields`]) {
      style[key] = black.color;
      style[`${key}Fields`] = black;
    }
  return style;
}

/** The selected dimensions that may be changed, bottom to top. */
export function selectedDimensions(editor: Editor | null): DimensionNode[] {
  if (!editor) return [];
  return editor
    .selectedNodes()
    .filter(isDimension)
    .filter(({ id }) => !editor.doc.isLocked(id));
}
