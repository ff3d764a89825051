import { CONVERT_SHAPE_KINDS, type ConvertShapeOptions } from '../../engines/distortion/effect-options';
import type { EffectDialog } from './custom-effect-dialog';
import { fxGroup, fxNumberField, fxRadioGroup, fxSelect } from './fx-controls';

/** Dialogs of effects that offset outlines or replace them with simple shapes. */

const JOINS = [
  { value: 'miter', label: 'Miter' },
  { value: 'round', label: 'Round' },
  { value: 'bevel', label: 'Bevel' },
] as const;

interface OffsetPathOptions {
  offset: number;
  joins: (typeof JOINS)[number]['value'];
  miterLimit: number;
}

export const offsetPathDialog: EffectDialog<OffsetPathOptions> = {
  build({ start, unit, changed }) {
    const offset = fxNumberField({
      label: 'Offset',
      value: start.offset,
      kind: 'length',
      unit,
      min: -10_000,
      max: 10_000,
      onInput: changed,
    });
    const joins = fxSelect({ label: 'Joins', value: start.joins, options: JOINS, onChange: changed });
    const miterLimit = fxNumberField({
      label: 'Miter limit',
      value: start.miterLimit,
      min: 1,
      max: 500,
      onInput: changed,
    });
    return {
      body: [offset.el, joins.el, miterLimit.el],
      read: () => ({ offset: offset.get(), joins: joins.get(), miterLimit: miterLimit.get() }),
      focus: () => offset.field,
    };
  },
};

export const convertShapeDialog: EffectDialog<ConvertShapeOptions> = {
  title: 'Shape Options',
  build({ start, unit, changed }) {
    const length = (label: string, value: number, min: number, max: number) =>
      fxNumberField({ label, value, kind: 'length', unit, min, max, onInput: changed });
    const fields = {
      width: length('Width', start.width, 0, 100_000),
      height: length('Height', start.height, 0, 100_000),
      extraW: length('Extra width', start.extraW, -10_000, 10_000),
      extraH: length('Extra height', start.extraH, -10_000, 10_000),
      radius: length('Corner radius', start.radius, 0, 10_000),
    };
    const showUsed = (): void => {
      const isAbsolute = sizeMode.get() === 'absolute';
      fields.width.el.hidden = fields.height.el.hidden = !isAbsolute;
      fields.extraW.el.hidden = fields.extraH.el.hidden = isAbsolute;
      fields.radius.el.hidden = shape.get() !== 'roundedRectangle';
    };
    const onChange = (): void => {
      showUsed();
      changed();
    };
    const shape = fxSelect({
      label: 'Shape',
      value: start.shape,
      options: CONVERT_SHAPE_KINDS.map(({ id, label }) => ({ value: id, label })),
      onChange,
    });
    const sizeMode = fxRadioGroup({
      label: 'Size',
      value: start.sizeMode,
      options: [
        { value: 'absolute', label: 'Absolute' },
        { value: 'relative', label: 'Relative' },
      ],
      onChange,
    });
    showUsed();
    return {
      body: [shape.el, fxGroup('Options', sizeMode, ...Object.values(fields)).el],
      read: () => ({
        shape: shape.get(),
        sizeMode: sizeMode.get(),
        width: fields.width.get(),
        height: fields.height.get(),
        extraW: fields.extraW.get(),
        extraH: fields.extraH.get(),
        radius: fields.radius.get(),
      }),
    };
  },
};
