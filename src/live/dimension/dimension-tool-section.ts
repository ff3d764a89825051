/*
 * Builds the Properties controls for the settings of the Dimension tool. Each control writes a
 * single setting through `setDimensionToolSettings`, and `refresh` reads the settings back into
 * the controls and shows only the row that fits the chosen kind.
 */
import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { choices, propertyRow, selectField } from '../../shell/ui/small-controls';
import { commandButtons } from '../live-section';
import { type DimensionChoices, dimensionToolSettings, setDimensionToolSettings } from './dimension-choices';
import { LINEAR_LABELS, RADIAL_LABELS } from './dimension-labels';
import { DIMENSION_KIND_LABELS, type DimensionKind } from './dimension-record';

/** The section for the Dimension tool in the Properties panel. */
export function dimensionToolSection(app: App): SectionContent {
  const set = (change: Partial<DimensionChoices>): void => setDimensionToolSettings(app, change);
  const kinds = Object.entries(DIMENSION_KIND_LABELS).map(([value, label]) => ({
    value: value as DimensionKind,
    label,
  }));
  const kind = segmentedControl<DimensionKind>('Dimension type', kinds, null, kind => set({ kind }));
  // `auto` is a choice of the tool, not an orientation that a dimension stores: while it is set,
  // the tool derives the orientation from the pointer position during placement.
  const orient = selectField('Linear orientation', choices({ auto: 'Auto', ...LINEAR_LABELS }), null, value =>
    set({ orient: value as DimensionChoices['orient'] }),
  );
  // The radial measure has a setting of its own, apart from `orient`, so changing one doesn't
  // overwrite the other.
  const radial = selectField('Radial', choices(RADIAL_LABELS), null, value =>
    set({ radial: value as DimensionChoices['radial'] }),
  );
  const attach: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    // Refers to `attach` inside its own initializer, which works because the handler only runs
    // after the constant is assigned.
    onchange: () => set({ associative: attach.checked }),
  });
  const orientRow = propertyRow('Orientation', orient.el);
  const radialRow = propertyRow('Measure', radial.el);
  const options = commandButtons(app, { 'dimension.toolOptions': 'Tool Options…' });
  return {
    el: buildElement(
      'div.live-controls',
      kind.el,
      orientRow,
      radialRow,
      buildElement('label.check-row', attach, 'Attach to measured objects'),
      options.el,
    ),
    refresh() {
      const settings = dimensionToolSettings(app);
      kind.set(settings.kind);
      orient.set(settings.orient);
      radial.set(settings.radial);
      // Angles have neither an orientation nor a measure, so both rows are hidden for them.
      orientRow.hidden = settings.kind !== 'linear';
      radialRow.hidden = settings.kind !== 'radial';
      attach.checked = settings.associative;
      options.refresh();
    },
  };
}
