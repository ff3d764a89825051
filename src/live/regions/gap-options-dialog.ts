/*
 * Runs the dialog for gap detection, either on the selected Paint Regions groups or, without a
 * selection, on the stored defaults. The current settings live in two local variables, `options`
 * and `closesGaps`. Controls pass their edits to `change`, which updates the settings, notifies
 * the dialog and then calls `refresh` to bring the controls and the gap count up to date. Preview
 * and final answer both go through `apply`, so they change the groups in the same way.
 */
import { formatLength } from '../../core/document/units';
import {
  REGION_GAP_SIZES,
  type RegionGapOptions,
  regionGapSize,
} from '../../engines/geometry/planar-map/region-gaps';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { announce } from '../../shell/ui/notices/announce';
import { numberField } from '../../shell/ui/number-field';
import { propertyRow, selectField } from '../../shell/ui/small-controls';
import { openOptionsDialog } from '../options-dialog';
import { selectedLiveGroups } from '../selected-live-groups';
import { closeGapsWithPaths, recordPatch } from './region-edits';
import { regionMap } from './region-map';
import { isPaintRegions, type PaintRegionsNode, regionGapDefaults, regionGapsOf } from './region-records';

const LARGEST_GAP = 720;

interface GapAnswer extends RegionGapOptions {
  closesGaps: boolean;
}

/** Opens the gap options of the selected groups, or the defaults for new ones. */
export async function openGapOptions(app: App): Promise<boolean> {
  // An editor must be open; the command checks this before it calls the function.
  const { doc } = app.editor!;
  const unit = doc.root.units || 'pt';
  const selected = selectedLiveGroups(app.editor, isPaintRegions);
  // Reads the groups again by id on each call, since updates can replace nodes while the dialog is
  // open. Groups that no longer exist are left out.
  const targets = () =>
    selected.map(({ id }) => doc.get(id)).filter((node): node is PaintRegionsNode => isPaintRegions(node));
  // With several groups selected, the dialog starts from the options of the first, and `apply`
  // then gives all of them the same options.
  let options = selected.length ? regionGapsOf(selected[0]) : regionGapDefaults(app);
  let closesGaps = false;

  const answer = (): GapAnswer => ({ ...options, closesGaps });
  const apply = ({ closesGaps, ...gaps }: GapAnswer): void => {
    for (const group of targets()) {
      // The new options are recorded before the paths are made, so that closing works on the group
      // with the gap size just chosen.
      doc.update(group.id, recordPatch(group, { gaps }));
      if (closesGaps) closeGapsWithPaths(doc, group.id);
    }
  };
  // `refresh` comes last because it counts gaps in the document, which the dialog's preview may
  // have changed.
  const change = (patch: Partial<RegionGapOptions>): void => {
    options = { ...options, ...patch };
    dialog.changed();
    refresh();
  };

  const on: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () => change({ on: on.checked }),
  });
  const presets = Object.entries({
    small: 'Small gaps',
    medium: 'Medium gaps',
    large: 'Large gaps',
  } as const);
  const sizes = presets.map(([value, label]) => {
    const length = formatLength(REGION_GAP_SIZES[value as keyof typeof REGION_GAP_SIZES], unit);
    return { value, label: `${label} (${length})` };
  });
  const size = selectField(
    'Paint stops at',
    [...sizes, { value: 'custom', label: 'Custom' }],
    options.size,
    value => change({ size: value }),
  );
  const custom = numberField({
    ariaLabel: 'Custom gap size',
    label: 'Custom gap size',
    icon: 'regions-gaps',
    unit,
    min: 0,
    max: LARGEST_GAP,
    // A typed length also switches the size to custom; otherwise the preset would stay in force
    // and the value would have no effect.
    onCommit: value => change({ custom: value, size: 'custom' }),
  });
  const color: HTMLInputElement = buildElement('input', {
    type: 'color',
    'aria-label': 'Gap preview color',
    oninput: () => change({ color: color.value }),
  });
  const found = buildElement('span', { 'aria-live': 'polite' });
  const close = buildElement(
    'button.btn',
    {
      type: 'button',
      // The flag isn't part of `options`, so an empty patch is enough to trigger the preview and
      // the refresh.
      onclick() {
        closesGaps = true;
        change({});
      },
    },
    'Close Gaps with Paths',
  );

  const refresh = (): void => {
    on.checked = options.on;
    size.set(options.size);
    size.el.disabled = !options.on;
    custom.input.disabled = !options.on || options.size !== 'custom';
    // Detection is forced on for this lookup only, so that the field shows the chosen length even
    // while detection is off. For a preset, the disabled field shows the length of that preset.
    custom.set(regionGapSize({ kind: 'paintRegions', gaps: { ...options, on: true } }));
    color.value = options.color;
    const gaps = targets().reduce((sum, group) => sum + regionMap(doc, group).gaps.length, 0);
    const text = `Gaps found: ${gaps}`;
    // The element is a live region, so the text is written only when it differs, to avoid needless
    // announcements by screen readers.
    if (found.textContent !== text) found.textContent = text;
    close.disabled = !gaps;
  };

  const dialog = openOptionsDialog(app, {
    title: 'Gap Options',
    step: 'Gap Options',
    controls: buildElement(
      'div.live-controls',
      buildElement('label.check-row', on, 'Gap detection'),
      propertyRow('Paint stops at', buildElement('div.field-pair', size.el, custom.el)),
      propertyRow('Gap preview color', color),
      selected.length ? buildElement('div.field-pair', found, close) : null,
    ),
    answer,
    fields: [
      { key: 'on', label: 'Gap detection', type: 'checkbox', value: options.on },
      {
        key: 'size',
        label: 'Paint stops at',
        type: 'select',
        options: [...sizes, { value: 'custom', label: 'Custom' }],
        value: options.size,
      },
      {
        key: 'custom',
        label: 'Custom gap size',
        type: 'length',
        min: 0,
        max: LARGEST_GAP,
        value: options.custom,
      },
      { key: 'color', label: 'Gap preview color', type: 'color', value: options.color },
      { key: 'closesGaps', label: 'Close Gaps with Paths', type: 'checkbox', value: false },
    ],
    ...(selected.length
      ? {
          preview: () => apply(answer()),
          // Closing gaps creates paths in the document, unlike the other settings, which only
          // change the record of the group.
          previewsAnyway: () => closesGaps,
          actions: {
            Reset: () => change(regionGapDefaults(app)),
            'Set Default'() {
              // Stored at once on the click, whatever the answer to the dialog is later. The copy
              // keeps the preference apart from the dialog's own object.
              app.prefs.set('regionGaps', { ...options });
              announce('These gap options are now the defaults for new Paint Regions groups.');
            },
          },
        }
      : { note: 'No Paint Regions group is selected: these options apply to new groups.' }),
  });
  // The checkbox, color and custom length are built without values; this first call fills them in.
  refresh();
  const answered = await dialog.answered;
  if (!answered) return false;
  // `closesGaps` is a one-time action and must not end up in the stored defaults.
  const { closesGaps: _, ...gaps } = answered;
  // All groups change in one transaction, so the whole answer is a single step.
  if (selected.length) doc.transact('Gap Options', () => apply(answered));
  else app.prefs.set('regionGaps', gaps);
  return true;
}
