/*
 * Builds the form for the options of objects on a path. Each control reports only its own option
 * through `onChange`. The caller merges that into its full options and can hand them back through
 * `set`, so the form shows values but isn't where they are kept. Segmented controls and checkboxes
 * report finished changes, while number fields pass on whether the value is still being dragged.
 */
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { propertyRow } from '../../shell/ui/small-controls';
import { MIN_DISTANCE, ON_PATH_DEFAULTS, type OnPathOptions } from './on-path-options';
import '../live-controls.css';

export interface OnPathControls {
  el: HTMLElement;
  set(options: OnPathOptions): void;
  /**
   * Affects only the distance, the one option that is a length; the other number fields are a
   * percentage and an angle.
   */
  setUnit(unit: string): void;
}

/** Creates the controls for all options. `live` is true while a value is being dragged. */
export function onPathControls(
  unit: string | undefined,
  onChange: (change: Partial<OnPathOptions>, live: boolean) => void,
): OnPathControls {
  const spacing = segmentedControl<OnPathOptions['spacing']>(
    'Spacing',
    [
      { value: 'even', label: 'Even', text: 'Even' },
      { value: 'distance', label: 'Fixed distance', text: 'Fixed distance' },
    ],
    'even',
    value => onChange({ spacing: value }, false),
  );
  const offset = numberField({
    label: 'Start offset',
    icon: 'path-offset',
    kind: 'percent',
    min: 0,
    max: 100,
    takesSame: true,
    // The field works in percent and the option is a fraction, so 25 is reported as 0.25. `set`
    // multiplies by 100 to reverse this.
    onCommit: (value, { live }) => onChange({ offset: value / 100 }, live),
  });
  const angle = numberField({
    label: 'Turn objects by',
    icon: 'repeat-start',
    kind: 'angle',
    min: -360,
    max: 360,
    takesSame: true,
    onCommit: (value, { live }) => onChange({ angle: value }, live),
  });
  const distance = numberField({
    label: 'Distance between objects',
    icon: 'spacing-h',
    unit,
    min: MIN_DISTANCE,
    takesSame: true,
    onCommit: (value, { live }) => onChange({ distance: value }, live),
  });
  const align = segmentedControl<OnPathOptions['align']>(
    'Alignment to the path',
    [
      { value: 'center', label: 'Centered on the path', text: 'Center' },
      { value: 'above', label: 'Above the path', text: 'Above' },
      { value: 'below', label: 'Below the path', text: 'Below' },
    ],
    'center',
    value => onChange({ align: value }, false),
  );
  const check = (key: 'rotate' | 'reverse', label: string) => {
    // The input is returned beside its label so that `set` can reach it.
    const input: HTMLInputElement = buildElement('input', {
      type: 'checkbox',
      // The computed key makes this a change of one option, such as `{ rotate: true }`.
      onchange: () => onChange({ [key]: input.checked }, false),
    });
    return { input, el: buildElement('label.check-row', input, label) };
  };
  const rotate = check('rotate', 'Rotate with the path');
  const reverse = check('reverse', 'Reverse direction');

  const set = (options: OnPathOptions): void => {
    spacing.set(options.spacing);
    offset.set(options.offset * 100);
    angle.set(options.angle);
    distance.set(options.distance);
    // Even spacing ignores the distance, so its field is hidden. It still receives the value,
    // which is there when the user switches to a fixed distance.
    distance.el.hidden = options.spacing !== 'distance';
    align.set(options.align);
    // Assigning `checked` from code fires no change event, so this doesn't call `onChange` again.
    rotate.input.checked = options.rotate;
    reverse.input.checked = options.reverse;
  };
  // Gives every control a value, and the distance field its visibility, before the caller's first
  // `set`.
  set(ON_PATH_DEFAULTS);
  return {
    el: buildElement(
      'div.live-controls',
      propertyRow('Spacing', spacing.el),
      buildElement('div.field-pair', offset.el, angle.el, distance.el),
      propertyRow('Alignment', align.el),
      rotate.el,
      reverse.el,
    ),
    set,
    setUnit: distance.setUnit,
  };
}
