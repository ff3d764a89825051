import type { PathOptions } from '../../core/document/text-types';

/** The orientation of characters on a path. */
export const PATH_TYPE_EFFECTS = [
  { id: 'rainbow', label: 'Rainbow', value: 'rainbow' },
  { id: 'skew', label: 'Skew', value: 'skew' },
  { id: 'ribbon', label: '3D Ribbon', value: 'ribbon' },
  { id: 'stairStep', label: 'Stair Step', value: 'stair' },
  { id: 'gravity', label: 'Gravity', value: 'gravity' },
] as const satisfies readonly { id: string; label: string; value: PathOptions['effect'] }[];
