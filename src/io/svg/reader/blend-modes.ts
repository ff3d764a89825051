import type { BlendMode } from '../../../core/document/node';
import { BLEND_MODES as ALL_MODES, blendOperation } from '../../../core/render/blend-modes';

/** Blend modes by their CSS names. */
export const BLEND_MODES: ReadonlyMap<string, BlendMode> = new Map(
  ALL_MODES.filter(mode => mode !== 'normal').map(mode => [blendOperation(mode), mode]),
);
