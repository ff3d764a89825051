import type { CharAttrs, ParaAttrs } from '../core/document/text-types';

/** An option of a type attribute, as shown in commands, panels and dialogs. */
export interface Choice<Value> {
  value: Value;
  label: string;
}

export const KERN_MODES: readonly Choice<CharAttrs['kernMode']>[] = [
  { value: 'metrics', label: 'Auto' },
  { value: 'optical', label: 'Optical' },
  { value: 'none', label: 'None' },
];

/** The antialiasing of text on screen. */
export type Antialias = 'none' | 'sharp' | 'crisp' | 'strong';

export const ANTIALIAS_MODES: readonly Choice<Antialias>[] = [
  { value: 'none', label: 'None' },
  { value: 'sharp', label: 'Sharp' },
  { value: 'crisp', label: 'Crisp' },
  { value: 'strong', label: 'Strong' },
];

export const KINSOKU_OPTIONS: readonly Choice<ParaAttrs['kinsoku']>[] = [
  { value: 'none', label: 'None' },
  { value: 'soft', label: 'Soft (basic set)' },
  { value: 'hard', label: 'Hard (full set)' },
];

export const MOJIKUMI_OPTIONS: readonly Choice<ParaAttrs['mojikumi']>[] = [
  { value: 'none', label: 'None' },
  { value: 'basic', label: 'Basic Spacing' },
];

export const BURASAGARI_OPTIONS: readonly Choice<ParaAttrs['burasagari']>[] = [
  { value: 'none', label: 'None' },
  { value: 'standard', label: 'Standard' },
  { value: 'forced', label: 'Forced' },
];
