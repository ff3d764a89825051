import type { Brush } from '../../engines/brushes/brush';
import { BRUSH_TYPES } from '../../engines/brushes/brush-types';
import type { SelectOption } from '../../shell/ui/small-controls';

/** What stands for strokes without a brush. */
export const NO_BRUSH_LABEL = 'Basic stroke (no brush)';

/** Brushes as entries of a drop-down list, under their types. */
export function brushChoices(brushes: readonly Brush[]): SelectOption[] {
  return BRUSH_TYPES.flatMap(({ id, label }) =>
    brushes
      .filter(({ type }) => type === id)
      .map(brush => ({ value: brush.id, label: brush.name, group: label })),
  );
}
