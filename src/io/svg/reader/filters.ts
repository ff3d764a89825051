import { clamp } from '../../../base/numbers';
import type { Effect } from '../../../core/document/node';
import { rgbToHex } from '../../../paint/model/color';
import { numberOr, parseNumberList, parseOpacity } from '../primitives/lengths';
import { resolveSvgColor } from '../primitives/svg-color';
import { BLEND_MODES } from './blend-modes';
import type { SvgSource } from './svg-source';

/** The program's own effects for a filter that draws a blur, a shadow or a glow; `scale` brings lengths to points. */
export function filterEffects(source: SvgSource, value: string, scale: number): Effect[] {
  const filter = source.referenced(value, 'filter');
  if (filter) {
    const effect = effectOf([...filter.children], scale);
    if (effect) return [effect];
    source.art.warn('Some filter effects are not supported and were left out.');
  } else if (!/^url\(/i.test(value)) source.art.warn('CSS filter functions were ignored.');
  return [];
}

function effectOf(primitives: readonly Element[], scale: number): Effect | null {
  const find = (name: string) => primitives.find(({ localName }) => localName === name);
  const number = (element: Element, name: string, missing: number) =>
    numberOr(element.getAttribute(name), missing) * scale;
  const shadow = find('feDropShadow');
  if (shadow)
    return {
      ...{ type: 'dropShadow', x: number(shadow, 'dx', 2), y: number(shadow, 'dy', 2) },
      ...{ blur: 2 * deviationOf(shadow) * scale, ...floodOf(shadow, '#000000') },
    };
  const [blur, offset, blend, flood] = ['feGaussianBlur', 'feOffset', 'feBlend', 'feFlood'].map(find);
  if (!blur) return null;
  const deviation = deviationOf(blur) * scale;
  if (primitives.length === 1) return { type: 'blur', radius: deviation };
  const composites = primitives.filter(({ localName }) => localName === 'feComposite');
  const isLaidOver = composites.some(each => each.getAttribute('in') === 'SourceGraphic' && isOver(each));
  // Some programs draw the shadow and what casts it one after the other, as two objects.
  const isAlone = !primitives.some(each =>
    ['in', 'in2'].some(name => each.getAttribute(name) === 'SourceGraphic'),
  );
  const isFromAlpha = primitives[0].getAttribute('in') === 'SourceAlpha';
  if (offset && (blend || find('feMerge') || isLaidOver || (isAlone && isFromAlpha)))
    return {
      ...{ type: 'dropShadow', x: number(offset, 'dx', 0), y: number(offset, 'dy', 0) },
      ...{ blur: 2 * deviation, ...shadowColor(primitives) },
    };
  if (!blend || !flood || offset || composites.length < 2) return null;
  const mode = blend.getAttribute('mode') ?? '';
  return {
    ...{ type: 'innerGlow', mode: mode === 'normal' ? mode : (BLEND_MODES.get(mode) ?? 'screen') },
    ...{ blur: deviation, ...floodOf(flood, '#ffffff') },
    source: find('feComponentTransfer') ? 'edge' : 'center',
  };
}

function isOver(composite: Element): boolean {
  return (composite.getAttribute('operator') ?? 'over') === 'over';
}

function deviationOf(element: Element): number {
  const [x = 0, y = x] = parseNumberList(element.getAttribute('stdDeviation'));
  return (x + y) / 2;
}

function floodOf(element: Element, missing: string): { color: string; opacity: number } {
  const text = element.getAttribute('flood-color');
  const { hex, alpha } = resolveSvgColor(text ?? missing) ?? { hex: '#000000', alpha: 1 };
  return { color: hex, opacity: parseOpacity(element.getAttribute('flood-opacity')) * alpha };
}

/** The colour that a flood or a colour matrix gives the shadow. */
function shadowColor(primitives: readonly Element[]): { color: string; opacity: number } {
  const floods = primitives.filter(({ localName }) => localName === 'feFlood');
  const shown = floods.find(flood => parseOpacity(flood.getAttribute('flood-opacity')) > 0);
  if (shown) return floodOf(shown, '#000000');
  const matrices = primitives.flatMap(element => {
    const values = parseNumberList(element.getAttribute('values'));
    const isTinting = element.localName === 'feColorMatrix' && element.getAttribute('in') !== 'SourceAlpha';
    return isTinting && values.length === 20 ? [values] : [];
  });
  const values = matrices.at(-1);
  if (!values) return { color: '#000000', opacity: 1 };
  const [r, g, b] = [values[4], values[9], values[14]].map(share => clamp(share * 255, 0, 255));
  return { color: rgbToHex({ r, g, b }), opacity: clamp(values[18] || values[19] || 0.5, 0, 1) };
}
