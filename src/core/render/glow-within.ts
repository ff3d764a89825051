import { hexToRgb, rgbToHex } from '../../engines/paint/color';
import { compositeColor, type Rgb } from '../../engines/paint/composite-color';
import { nodePaints } from '../../engines/paint/node-paints';
import type { Effect, Node } from '../document/node';
import { isBlendMode } from './blend-modes';

/**
 * The light within an object of one colour as a cover in the colour that both make together: no ink can be lit by itself,
 * since black has no yellow that would be left. Any other effect stays as it is; null for light that changes nothing.
 */
export function glowAsCover(node: Node, effect: Effect): Effect | null {
  const mode = isBlendMode(effect.mode) ? effect.mode : 'screen';
  if (effect.type !== 'innerGlow' || mode === 'normal' || mode === 'multiply') return effect;
  const own = onlyColorOf(node);
  if (!own) return effect;
  const light = typeof effect.color === 'string' ? effect.color : '#ffffff';
  const { rgb } = compositeColor({ rgb: partsOf(own), alpha: 1 }, { rgb: partsOf(light), alpha: 1 }, mode);
  const [r, g, b] = rgb.map(part => part * 255);
  const color = rgbToHex({ r, g, b });
  return color === rgbToHex(hexToRgb(own)) ? null : { ...effect, mode: 'normal', color };
}

function onlyColorOf(node: Node): string | null {
  const colors = new Set(nodePaints(node).map(paint => (paint.type === 'solid' ? paint.color : null)));
  return colors.size === 1 ? [...colors][0] : null;
}

function partsOf(color: string): Rgb {
  const { r, g, b } = hexToRgb(color);
  return [r / 255, g / 255, b / 255];
}
