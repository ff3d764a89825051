/*
 * Describes the form fields of each transform dialog as data and keeps dependent fields in step
 * while the user types. A table gives the fields for each kind from the remembered values and the
 * context, and the preview checkbox is added to all of them. Fields that depend on a radio button
 * are disabled through a predicate on the current values. Input handlers convert between offsets
 * and direction in the Move dialog, and between width and height in Transform Each.
 */
import { roundTo } from '../../base/numbers';
import type { Preferences } from '../../core/document/preferences';
import type { FormAccess, FormField, TransformKind } from '../../shell/ui/dialog-types';
import type { TransformValues } from './transform-values';

/** Additional input for the fields of a transform dialog. */
export interface FieldsContext {
  prefs: Preferences;
  /** True if the selection contains patterns. */
  patterns: boolean;
  /** The size of the first selected object. */
  size: { w: number; h: number };
}

type Field = FormField<TransformValues>;
type Form = FormAccess<TransformValues>;

const heading = (label: string): Field => ({ type: 'heading', label });

/**
 * Shared by Reflect and Shear. Choosing the last option enables the angle field, whose key is
 * angle in Reflect but axisAngle in Shear.
 */
const AXES = [
  { value: 'horizontal', label: 'Horizontal' },
  { value: 'vertical', label: 'Vertical' },
  { value: 'angle', label: 'Angle' },
];

/**
 * Builds a test for the disabled property: unlessIs('axis', 'angle') returns true, and so disables
 * the field, while the axis is anything but 'angle'.
 */
const unlessIs = (key: 'axis' | 'mode', value: string) => (values: TransformValues) => values[key] !== value;

/** Returns the fields of a transform dialog, with the remembered values. */
export function transformFields(
  kind: TransformKind,
  values: TransformValues,
  context: FieldsContext,
): Field[] {
  return [
    ...FIELDS[kind](values, context),
    { key: 'preview', label: 'Preview', type: 'checkbox', value: values.preview },
  ];
}

const FIELDS: Record<TransformKind, (values: TransformValues, context: FieldsContext) => Field[]> = {
  // Offsets and direction are two views of the same move. Distance and angle are calculated from
  // dx and dy here, so the two pairs agree when the dialog opens.
  move: (values, context) => [
    heading('Position'),
    { key: 'dx', label: 'Horizontal', type: 'length', value: values.dx, onInput: fromOffsets },
    { key: 'dy', label: 'Vertical', type: 'length', value: values.dy, onInput: fromOffsets },
    {
      key: 'distance',
      label: 'Distance',
      type: 'length',
      value: Math.hypot(values.dx ?? 0, values.dy ?? 0),
      min: 0,
      onInput: fromDirection,
    },
    {
      key: 'moveAngle',
      label: 'Angle',
      type: 'angle',
      dial: true,
      value: directionOf(values.dx ?? 0, values.dy ?? 0),
      onInput: fromDirection,
    },
    heading('Options'),
    ...affected(context),
  ],
  rotate: (values, context) => [
    { key: 'angle', label: 'Angle', type: 'angle', dial: true, value: values.angle },
    heading('Options'),
    ...affected(context),
  ],
  reflect: (values, context) => [
    { key: 'axis', label: 'Axis', type: 'radio', options: AXES, value: values.axis },
    {
      key: 'angle',
      label: 'Angle',
      type: 'angle',
      dial: true,
      value: values.angle,
      disabled: unlessIs('axis', 'angle'),
    },
    heading('Options'),
    ...affected(context),
  ],
  // Both sets of scale fields stay in the form, and the mode disables the one that doesn't apply.
  // The options from scaled are reversed, so corners come before strokes here, unlike in Transform
  // Each.
  scale: (values, context) => [
    {
      key: 'mode',
      label: 'Scale',
      type: 'radio',
      options: [
        { value: 'uniform', label: 'Uniform' },
        { value: 'nonuniform', label: 'Non-Uniform' },
      ],
      value: values.mode,
    },
    {
      key: 'uniformPct',
      label: 'Uniform scale',
      type: 'percent',
      value: values.uniformPct,
      disabled: unlessIs('mode', 'uniform'),
    },
    {
      key: 'sx',
      label: 'Horizontal',
      type: 'percent',
      value: values.sx,
      disabled: unlessIs('mode', 'nonuniform'),
    },
    {
      key: 'sy',
      label: 'Vertical',
      type: 'percent',
      value: values.sy,
      disabled: unlessIs('mode', 'nonuniform'),
    },
    heading('Options'),
    ...scaled(context).reverse(),
    ...affected(context),
  ],
  // The limits keep the shear angle short of 90 degrees, where its tangent grows without bound.
  shear: (values, context) => [
    {
      key: 'angle',
      label: 'Shear Angle',
      type: 'angle',
      dial: true,
      min: -89.9,
      max: 89.9,
      value: values.angle,
    },
    { key: 'axis', label: 'Axis', type: 'radio', options: AXES, value: values.axis },
    {
      key: 'axisAngle',
      label: 'Axis Angle',
      type: 'angle',
      dial: true,
      value: values.axisAngle,
      disabled: unlessIs('axis', 'angle'),
    },
    heading('Options'),
    ...affected(context),
  ],
  // The mode has other values here than in the Scale dialog. This works because the values are
  // remembered separately for each kind. The fields from affected lose their inline layout, so
  // that each starts its own row.
  each: (values, context) => [
    heading('Scale'),
    {
      key: 'mode',
      label: 'Values are',
      type: 'radio',
      options: [
        { value: 'relative', label: 'Relative (%)' },
        { value: 'absolute', label: 'Absolute size' },
      ],
      value: values.mode,
    },
    ...sizeFields(values, context),
    heading('Move'),
    { key: 'moveX', label: 'Horizontal', type: 'length', value: values.moveX, slider: [-500, 500] },
    { key: 'moveY', label: 'Vertical', type: 'length', value: values.moveY, slider: [-500, 500] },
    heading('Rotate'),
    { key: 'angle', label: 'Angle', type: 'angle', dial: true, value: values.angle },
    heading('Options'),
    ...affected(context).map(field => ({ ...field, inline: false })),
    ...scaled(context),
    { key: 'reflectX', label: 'Reflect X', type: 'checkbox', value: values.reflectX },
    { key: 'reflectY', label: 'Reflect Y', type: 'checkbox', value: values.reflectY, inline: true },
    { key: 'random', label: 'Random', type: 'checkbox', value: values.random, inline: true },
    { key: 'ref', label: 'Reference Point', type: 'refpoint', value: values.ref },
  ],
};

/**
 * Returns the fields that choose whether objects, patterns or both are transformed. Transforming only
 * patterns is never remembered, because the next transform would seem to have no effect.
 */
function affected({ prefs, patterns }: FieldsContext): Field[] {
  // Objects start checked whatever was chosen last. The pattern checkbox follows the preference,
  // but starts unchecked and stays disabled if the selection has no patterns.
  return [
    { key: 'objects', label: 'Transform Objects', type: 'checkbox', value: true },
    {
      key: 'patterns',
      label: 'Transform Patterns',
      type: 'checkbox',
      inline: true,
      value: patterns && prefs.get('transformPatterns'),
      disabled: () => !patterns,
    },
  ];
}

/** Returns the fields for what scales with the objects. */
function scaled({ prefs }: FieldsContext): Field[] {
  // Both start from the preferences rather than the remembered values, so a change in one dialog
  // also shows in the other.
  return [
    {
      key: 'strokes',
      label: 'Scale Strokes & Effects',
      type: 'checkbox',
      value: prefs.get('scaleStrokes'),
    },
    { key: 'corners', label: 'Scale Corners', type: 'checkbox', value: prefs.get('scaleCorners') },
  ];
}

/** Returns the fields for the size of each object, relative or absolute. They can keep the proportions. */
function sizeFields(values: TransformValues, { size }: FieldsContext): Field[] {
  // Height per width of the first selected object: 80 by 60 gives 0.75. An object without width or
  // height gets 1, which also keeps 1 / ratio finite.
  const ratio = size.w > 0 && size.h > 0 ? size.h / size.w : 1;
  // Returns an input handler that sets the other field while Constrain Proportions is checked.
  // With a ratio of 0.75, a width of 200 sets the height to 150, and a height of 150 sets the
  // width back to 200.
  const keeping = (other: keyof TransformValues, factor: number) => (value: unknown, form: Form) => {
    if (form.get('constrain')) form.set(other, roundTo(Number(value) * factor, 4));
  };
  const percent = {
    type: 'percent',
    min: 0,
    slider: [0, 200],
    disabled: unlessIs('mode', 'relative'),
  } as const;
  const length = { type: 'length', min: 0, disabled: unlessIs('mode', 'absolute') } as const;
  // Relative scales are copied one to one, while absolute sizes use the ratio. A remembered width
  // or height comes first, then the size of the object, and 100 replaces a size of 0.
  return [
    { ...percent, key: 'scaleX', label: 'Horizontal', value: values.scaleX, onInput: keeping('scaleY', 1) },
    { ...percent, key: 'scaleY', label: 'Vertical', value: values.scaleY, onInput: keeping('scaleX', 1) },
    {
      ...length,
      key: 'width',
      label: 'Width',
      value: values.width ?? (size.w || 100),
      onInput: keeping('height', ratio),
    },
    {
      ...length,
      key: 'height',
      label: 'Height',
      value: values.height ?? (size.h || 100),
      onInput: keeping('width', 1 / ratio),
    },
    { key: 'constrain', label: 'Constrain Proportions', type: 'checkbox', value: values.constrain },
  ];
}

/** Updates distance and angle after the offsets have changed. */
function fromOffsets(_value: unknown, form: Form): void {
  const [dx, dy] = [Number(form.get('dx')), Number(form.get('dy'))];
  // The sum is finite only if both numbers are usable, so an unfinished entry leaves distance and
  // angle untouched.
  if (!Number.isFinite(dx + dy)) return;
  // Offsets of 30 and -40 give a distance of 50 and an angle of 53.13 degrees, which points up and
  // to the right.
  form.set('distance', roundTo(Math.hypot(dx, dy), 4));
  form.set('moveAngle', roundTo(directionOf(dx, dy), 3));
}

/** Updates the offsets after distance or angle have changed. */
function fromDirection(_value: unknown, form: Form): void {
  const [distance, angle] = [Number(form.get('distance')), Number(form.get('moveAngle'))];
  if (!Number.isFinite(distance + angle)) return;
  const radians = (angle * Math.PI) / 180;
  form.set('dx', roundTo(distance * Math.cos(radians), 4));
  // Negated because y grows downward while angles run counterclockwise: a distance of 50 at 90
  // degrees gives a dy of -50.
  form.set('dy', roundTo(-distance * Math.sin(radians), 4));
}

/** Returns the direction of a move in degrees, counterclockwise from the right, or 0 without movement. */
function directionOf(dx: number, dy: number): number {
  // Adding 0 turns a negative zero into 0. For a move straight to the right, -dy is -0 and atan2
  // would return -0. A move straight to the left gives -180 for the same reason.
  return Math.hypot(dx, dy) < 1e-9 ? 0 : (Math.atan2(-dy, dx) * 180) / Math.PI + 0;
}
