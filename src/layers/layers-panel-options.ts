import { clamp, isFiniteNumber } from '../base/numbers';
import { declarePreferences, type Preferences } from '../core/document/preferences';
import type { App } from '../shell/app/app';
import { isTouchScreen } from '../shell/ui/touch-screen';

/** The options of the Layers panel. */
export interface LayersPanelOptions {
  layersOnly: boolean;
  rowSize: string;
  /** In pixels, for the row size `other`. */
  rowHeight: number;
  thumbLayers: boolean;
  thumbTopOnly: boolean;
  thumbGroups: boolean;
  thumbObjects: boolean;
}

declare module '../core/document/preferences' {
  interface PreferenceValues {
    layersPanel: Partial<LayersPanelOptions>;
  }
}
declarePreferences({ layersPanel: {} });

const LAYERS_PANEL_DEFAULTS: Readonly<LayersPanelOptions> = {
  layersOnly: false,
  rowSize: 'medium',
  rowHeight: 28,
  thumbLayers: true,
  thumbTopOnly: false,
  thumbGroups: true,
  thumbObjects: true,
};

const LAYER_ROW_HEIGHTS: Readonly<Record<string, number>> = { small: 20, medium: 28, large: 44 };

/** The minimum row height for touch, in pixels. */
const TOUCH_HEIGHT = 36;

export function layersPanelOptions(prefs: Preferences): LayersPanelOptions {
  return { ...LAYERS_PANEL_DEFAULTS, ...prefs.get('layersPanel') };
}

export function layerRowHeight({ rowSize, rowHeight }: LayersPanelOptions): number {
  const other = isFiniteNumber(rowHeight) ? clamp(rowHeight, 12, 100) : LAYER_ROW_HEIGHTS.medium;
  const known = Object.hasOwn(LAYER_ROW_HEIGHTS, rowSize) ? LAYER_ROW_HEIGHTS[rowSize] : 28;
  const height = rowSize === 'other' ? other : known;
  return isTouchScreen() ? Math.max(TOUCH_HEIGHT, height) : height;
}

/** Opens the panel options and stores them. */
export async function editLayersPanelOptions({ prefs, dialogs }: App): Promise<void> {
  const options = layersPanelOptions(prefs);
  const check = (key: keyof LayersPanelOptions, label: string) =>
    ({ key, label, type: 'checkbox', value: options[key] }) as const;
  const values = await dialogs.form<LayersPanelOptions>({
    title: 'Layers Panel Options',
    fields: [
      check('layersOnly', 'Show Layers Only'),
      { type: 'heading', label: 'Row Size' },
      {
        key: 'rowSize',
        label: 'Row size',
        type: 'radio',
        value: options.rowSize,
        options: [
          { value: 'small', label: 'Small' },
          { value: 'medium', label: 'Medium' },
          { value: 'large', label: 'Large' },
          { value: 'other', label: 'Other' },
        ],
      },
      {
        key: 'rowHeight',
        label: 'Other height (px)',
        type: 'number',
        integer: true,
        value: options.rowHeight,
        min: 12,
        max: 100,
      },
      { type: 'heading', label: 'Thumbnails' },
      check('thumbLayers', 'Layers'),
      check('thumbTopOnly', 'Top Level Only'),
      check('thumbGroups', 'Groups'),
      check('thumbObjects', 'Objects'),
    ],
  });
  if (!values) return;
  prefs.set('layersPanel', { ...options, ...values });
}
