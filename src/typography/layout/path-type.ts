/*
 * Finds the targeted texts on a path and fills in their missing options, so that callers can work
 * with complete values.
 */
import type { TextNode } from '../../core/document/node';
import type { PathOptions } from '../../core/document/text-types';
import type { App } from '../../shell/app/app';
import { typeTargets } from '../../type/attributes/type-targets';

/** The orientation of characters on a path. */
export const PATH_TYPE_EFFECTS = [
  { id: 'rainbow', label: 'Rainbow', value: 'rainbow' },
  { id: 'skew', label: 'Skew', value: 'skew' },
  { id: 'ribbon', label: '3D Ribbon', value: 'ribbon' },
  { id: 'stairStep', label: 'Stair Step', value: 'stair' },
  { id: 'gravity', label: 'Gravity', value: 'gravity' },
] as const satisfies readonly { id: string; label: string; value: PathOptions['effect'] }[];

/** Returns the targeted texts that run along a path. */
export function pathTypeTargets(app: App): TextNode[] {
  return typeTargets(app).filter(({ kind }) => kind === 'path');
}

/**
 * Stored options win because they are spread last: `{ spacing: 4 }` keeps its spacing and gets the
 * rainbow effect. A key stored as undefined would also replace its default.
 */
export const pathOptionsOf = ({ pathOptions }: TextNode): Required<PathOptions> => ({
  effect: 'rainbow',
  flip: false,
  align: 'baseline',
  spacing: 0,
  start: 0,
  ...pathOptions,
});
