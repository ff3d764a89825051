import type { Subpath } from '../../core/geometry/types';
import { artBrushStroke } from './art-stroke';
import { bristleBrushStroke } from './bristle-stroke';
import type { ResolvedBrush, StyledItem } from './brush';
import { calligraphicStroke } from './calligraphic';
import type { BrushStrokeOptions } from './generate-stroke';
import { patternBrushStroke } from './pattern-stroke';
import { scatterBrushStroke } from './scatter-stroke';
import type { StrokeAttributes } from './stroke-attributes';

/** Returns the artwork that a brush paints along outlines. */
export function generateBrushStroke(
  subpaths: readonly Subpath[],
  attributes: StrokeAttributes,
  brush: ResolvedBrush | null,
  options: BrushStrokeOptions = {},
): StyledItem[] {
  switch (brush?.type) {
    case 'calligraphic':
      return calligraphicStroke(subpaths, attributes, brush, options);
    case 'art':
      return artBrushStroke(subpaths, attributes, brush, options);
    case 'scatter':
      return scatterBrushStroke(subpaths, attributes, brush, options);
    case 'pattern':
      return patternBrushStroke(subpaths, attributes, brush, options);
    case 'bristle':
      return bristleBrushStroke(subpaths, attributes, brush, options);
    default:
      return [];
  }
}
