import type { BlendMode } from '../document/node';

const OPERATIONS: ReadonlyMap<string, GlobalCompositeOperation> = new Map<
  BlendMode,
  GlobalCompositeOperation
>([
  ['normal', 'source-over'],
  ['multiply', 'multiply'],
  ['screen', 'screen'],
  ['overlay', 'overlay'],
  ['darken', 'darken'],
  ['lighten', 'lighten'],
  ['colorDodge', 'color-dodge'],
  ['colorBurn', 'color-burn'],
  ['hardLight', 'hard-light'],
  ['softLight', 'soft-light'],
  ['difference', 'difference'],
  ['exclusion', 'exclusion'],
  ['hue', 'hue'],
  ['saturation', 'saturation'],
  ['color', 'color'],
  ['luminosity', 'luminosity'],
]);

/** All blend modes in the order of menus. */
export const BLEND_MODES = [...OPERATIONS.keys()] as readonly BlendMode[];

/** Returns the canvas operation of a blend mode. Unknown modes draw normally. */
export function blendOperation(mode: string | null | undefined): GlobalCompositeOperation {
  return (mode && OPERATIONS.get(mode)) || 'source-over';
}

/** Whether an object has a blend mode other than normal. */
export const hasBlendMode = ({ blendMode }: { blendMode?: string | null }): boolean =>
  blendOperation(blendMode) !== 'source-over';

/** Whether the opacity or blend mode of an object mixes it with what is below. */
export const isBlended = (look: { opacity?: number; blendMode?: string | null }): boolean =>
  (look.opacity ?? 1) < 1 || hasBlendMode(look);

export function isBlendMode(value: unknown): value is BlendMode {
  return typeof value === 'string' && OPERATIONS.has(value);
}
