/*
 * Translates between effects and the values of a standard form. A table lists the fields for each
 * effect type; one function fills them from an effect, and the other builds an effect from the
 * answers. Both go through the same table and must scale percentages in opposite directions.
 */
import type { Effect } from '../../core/document/node';
import { normalizeEffect } from '../../core/live/effect-types';
import { BLEND_MODES } from '../../core/render/blend-modes';
import type { FormField } from '../../shell/ui/dialog-types';
import { BLEND_MODE_LABELS } from '../../shell/ui/paint-swatch';

const MODE: FormField = {
  key: 'mode',
  label: 'Mode',
  type: 'select',
  options: BLEND_MODES.map(value => ({ value, label: BLEND_MODE_LABELS[value] })),
};
const COLOR: FormField = { key: 'color', label: 'Color', type: 'color' };
/**
 * These calls come before the helpers in the file, which works because function declarations are
 * hoisted. Helpers stored in constants would throw here.
 */
const OPACITY = percent('opacity', 'Opacity');
const BLUR = length('blur', 'Blur', { min: 0 });

/** The form fields of the effects built into the core, in display order. */
const FIELDS: Readonly<Record<string, readonly FormField[]>> = {
  dropShadow: [
    MODE,
    OPACITY,
    length('x', 'X Offset'),
    length('y', 'Y Offset'),
    BLUR,
    radio('shadowFrom', 'Shadow', { color: 'Color', darkness: 'Darkness' }),
    { ...COLOR, disabled: ({ shadowFrom }) => shadowFrom === 'darkness' },
    { ...percent('darkness', 'Darkness'), disabled: ({ shadowFrom }) => shadowFrom !== 'darkness' },
  ],
  innerGlow: [MODE, COLOR, OPACITY, BLUR, radio('source', 'Source', { center: 'Center', edge: 'Edge' })],
  outerGlow: [MODE, COLOR, OPACITY, BLUR],
  blur: [length('radius', 'Radius', { min: 0, max: 250 })],
  feather: [length('radius', 'Feather Radius', { min: 0 })],
  roundCorners: [length('radius', 'Radius', { min: 0 })],
};

/** Returns the form fields for an effect, filled with its values. */
export function effectDialogFields({
  type,
  ...values
}: {
  type: string;
  [key: string]: unknown;
}): FormField[] {
  // A type without an entry gives an empty list rather than an error.
  return (FIELDS[type] ?? []).map(field => {
    const value = values[field.key!];
    // Effects store fractions and forms show percentages, so 0.75 becomes 75 here and
    // effectFromDialog divides it again.
    return { ...field, value: field.type === 'percent' ? Number(value) * 100 : value };
  });
}

/** Returns the effect that such a form describes. */
export function effectFromDialog(type: string, answer: Readonly<Record<string, unknown>>): Effect | null {
  // Only the keys in the table are taken over, so extra answers such as the preview checkbox stay
  // out of the effect.
  const params = (FIELDS[type] ?? []).map(({ key = '', type: kind }) => {
    const value = answer[key];
    return [key, kind === 'percent' ? Number(value) / 100 : value];
  });
  return normalizeEffect({ type, ...Object.fromEntries(params) });
}

function percent(key: string, label: string): FormField {
  return { key, label, type: 'percent', min: 0, max: 100 };
}

/**
 * Without limits a length may be negative, which lets the shadow offsets point left or up.
 */
function length(key: string, label: string, limits: Pick<FormField, 'min' | 'max'> = {}): FormField {
  return { key, label, type: 'length', ...limits };
}

function radio(key: string, label: string, options: Record<string, string>): FormField {
  // The order of the keys becomes the order of the buttons, which holds as long as no key looks
  // like an integer.
  const listed = Object.entries(options).map(([value, name]) => ({ value, label: name }));
  return { key, label, type: 'radio', options: listed };
}
