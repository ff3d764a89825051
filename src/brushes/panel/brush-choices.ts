/*
 * Turns brushes into options for a select field, in the order of `BRUSH_TYPES` and, within a type,
 * in the order given; types without brushes add nothing.
 */
import type { Brush } from '../../engines/brushes/brush';
import { BRUSH_TYPES } from '../../engines/brushes/brush-types';
import type { SelectOption } from '../../shell/ui/small-controls';

export const NO_BRUSH_LABEL = 'Basic stroke (no brush)';

/** Returns brushes as list options, grouped by type. */
export function brushChoices(brushes: readonly Brush[]): SelectOption[] {
  return BRUSH_TYPES.flatMap(({ id, label }) =>
    brushes
      .filter(({ type }) => type === id)
      .map(brush => ({ value: brush.id, label: brush.name, group: label })),
  );
}
