import { scaledEffects } from '../../../core/document/effect-lengths';
import type { Effect } from '../../../core/document/node';
import { normalizeEffect } from '../../../core/live/effect-types';
import { BLEND_MODES } from './blend-modes';
import { type FilterLayer, filterLayers } from './filter-layers';
import type { SvgSource } from './svg-source';

/**
 * The program's own effects of an element: those that the writer noted down beside the filter, or else what the filter
 * draws. `scale` brings lengths to points.
 */
export function effectsOf(source: SvgSource, element: Element, value: string, scale: number): Effect[] {
  const written = element.getAttribute('data-effects');
  if (written) return [...scaledEffects(soundEffects(parsedData(written)), scale)];
  if (!value || value === 'none') return [];
  const filter = source.referenced(value, 'filter');
  if (!filter) {
    if (!/^url\(/i.test(value)) source.art.warn('CSS filter functions were ignored.');
    return [];
  }
  const { layers, isWhole } = filterLayers([...filter.children]);
  const effects = effectsOfLayers(layers);
  if (!isWhole || (!effects.length && filter.children.length))
    source.art.warn('Some filter effects are not supported and were left out.');
  return [...scaledEffects(effects, scale)];
}

/** What a file says as JSON; an empty record for what can't be read. */
export function parsedData(text: string | null): unknown {
  try {
    return JSON.parse(text ?? '') ?? {};
  } catch {
    return {};
  }
}

/** The effects of a list from outside that the program knows, each made sound. */
export function soundEffects(list: unknown): Effect[] {
  if (!Array.isArray(list)) return [];
  return list.flatMap(effect =>
    effect && typeof effect === 'object' ? (normalizeEffect(effect) ?? []) : [],
  );
}

function effectsOfLayers(layers: readonly FilterLayer[]): Effect[] {
  const isObject = ({ x, y, color, isInside }: FilterLayer) => !color && !x && !y && !isInside;
  const object = layers.findLast(isObject);
  const effects: Effect[] = [];
  if (object?.deviation) effects.push({ type: 'blur', radius: object.deviation });
  if (object?.feather) effects.push({ type: 'feather', radius: object.feather });
  for (const layer of layers) if (!isObject(layer)) effects.push(effectOf(layer, object?.deviation ?? 0));
  return effects;
}

/** What is cut to the inside is light or shade in the object, everything else a shadow behind it. */
function effectOf({ mode, ...layer }: FilterLayer, objectDeviation: number): Effect {
  const { x, y, color, opacity, isInside, isInverse, darkness } = layer;
  // Effects follow each other: the shadow of a blurred object is soft by itself.
  const deviation = Math.sqrt(Math.max(0, layer.deviation ** 2 - objectDeviation ** 2));
  const blending = { mode: BLEND_MODES.get(mode) ?? 'normal' };
  if (isInside)
    return {
      ...{ type: 'innerGlow', ...blending, blur: deviation, color: color ?? '#000000', opacity },
      source: isInverse ? 'edge' : 'center',
    };
  return {
    ...{ type: 'dropShadow', ...blending, x, y, blur: 2 * deviation, color: color ?? '#000000', opacity },
    ...(!color && { shadowFrom: 'darkness', darkness }),
  };
}
