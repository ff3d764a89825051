import type { BlendMode } from '../../core/document/node';

/** The PDF names of blend modes. All others are written as normal. */
export const BLEND_MODES_TO_PDF: Readonly<Partial<Record<BlendMode, string>>> = {
  multiply: 'Multiply',
  screen: 'Screen',
  overlay: 'Overlay',
  darken: 'Darken',
  lighten: 'Lighten',
  colorDodge: 'ColorDodge',
  colorBurn: 'ColorBurn',
  hardLight: 'HardLight',
  softLight: 'SoftLight',
  difference: 'Difference',
  exclusion: 'Exclusion',
  hue: 'Hue',
  saturation: 'Saturation',
  color: 'Color',
  luminosity: 'Luminosity',
};

const MODES = new Map(Object.entries(BLEND_MODES_TO_PDF).map(([mode, name]) => [name, mode as BlendMode]));

/** Returns the blend mode with a PDF name; `normal` if there is none. */
export const blendModeFromPdf = (name = ''): BlendMode => MODES.get(name) ?? 'normal';
