import { scaledEffects } from '../../../core/document/effect-lengths';
import type { Effect } from '../../../core/document/node';
import { applyLinear, matrixScaleFactor } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { normalizeEffect } from '../../../core/live/effect-types';
import { FilterSpace } from '../../../engines/filters/svg/filter-space';
import { markupOf, nameOfFilter, readFilter } from '../../../engines/filters/svg/parse-svg-filter';
import { BLEND_MODES } from './blend-modes';
import { obbTransform } from './clip-geometry';
import type { ComputedStyle } from './computed-style';
import { styleWhereDefined } from './defined-style';
import { type FilterLayer, filterLayers, isOneWay } from './filter-layers';
import { Lengths, type SvgSource } from './svg-source';

/**
 * Returns the effects of an element: those that the writer noted, or else those that match its filter. `ctm`
 * converts lengths to points; `made` are the nodes of the element.
 */
export function effectsOf(
  source: SvgSource,
  element: Element,
  style: ComputedStyle,
  ctm: Matrix,
  made: readonly string[],
): Effect[] {
  const scale = matrixScaleFactor(ctm);
  const written = element.getAttribute('data-effects');
  if (written) return [...scaledEffects(soundEffects(parsedData(written)), scale)];
  const value = style.filter;
  if (!value || value === 'none') return [];
  if (/\b(?!url)[\w-]+\(/i.test(value)) source.art.warn('CSS filter functions were ignored.');
  const referenced = source.referenced(value, 'filter');
  if (!referenced?.children.length) return [];
  const filter = withPlainColors(source, referenced);
  const { layers, isWhole } = filterLayers([...filter.children]);
  const units = obbTransform(source, ctm, made);
  const box = units && { x: units[4], y: units[5], w: units[0], h: units[3] };
  const top = layers.findLast(layer => !layer.isInside);
  // Effects are applied in sequence, so a shadow can't be sharper than its object.
  const isSharper = layers.some(layer => top && softness(layer) < softness(top));
  // Inner glows are centered, so an inner shadow whose offset exceeds its blur can't be one.
  const isAside = layers.some(({ isInside, x, y, deviation }) => isInside && Math.hypot(x, y) > deviation);
  // An object that is drawn flat, such as a shadow on the ground, has a flat blur.
  const isFlat = isOneWay(Math.hypot(ctm[0], ctm[1]), Math.hypot(ctm[2], ctm[3]));
  const isKnown = isWhole && top && isObject(top) && !isSharper && !isAside && !isFlat;
  if (isKnown && !(box && isCut(filter, layers, box)))
    return effectsOfLayers(layers).map(effect => shadowAlong(ctm, scaledEffects([effect], scale)[0]));
  // Keeps the original filter as an effect, with the bounding box that its numbers refer to.
  const kept = normalizeEffect({
    type: 'svgFilter',
    name: nameOfFilter(filter) || filter.id,
    box,
    scale,
    axes: axesOf(ctm, scale),
    markup: markupOf(inUserUnits(filter, new Lengths(source, style))),
  });
  if (!kept || filter.querySelector('feImage'))
    source.art.warn('Some filter effects are not supported and were left out.');
  return kept ? [kept] : [];
}

/** Returns the directions of a space's axes on the page, without scale; null if they are unrotated. */
function axesOf(ctm: Matrix, scale: number): number[] | null {
  const axes = ctm.slice(0, 4).map(value => value / scale);
  return axes.some((value, i) => Math.abs(value - [1, 0, 0, 1][i]) > 1e-3) ? axes : null;
}

/** Converts a shadow's offset to page directions. */
function shadowAlong(ctm: Matrix, effect: Effect): Effect {
  const { x, y } = effect;
  if (typeof x !== 'number' || typeof y !== 'number') return effect;
  const scale = matrixScaleFactor(ctm) || 1;
  return { ...effect, ...applyLinear(ctm, x / scale, y / scale) };
}

const PLACES = ['x', 'y', 'width', 'height'] as const;

/**
 * Returns whether a filter region or a step's subregion clips the layers visibly, which shadows and blurs of
 * the program can't do.
 */
function isCut(filter: Element, layers: readonly FilterLayer[], box: Rect): boolean {
  const isWhole = (step: Element) =>
    PLACES.every(name => /^$|^(0|100)%$/.test(step.getAttribute(name) ?? ''));
  const isInBox = filter.getAttribute('primitiveUnits') === 'objectBoundingBox';
  if (isInBox || ![...filter.children].every(isWhole)) return true;
  // Default sizes clip unintentionally, so they are ignored.
  if (!filter.hasAttribute('width') && !filter.hasAttribute('height')) return false;
  const placed = { filter: readFilter(filter), box, scale: 1 };
  const { region } = new FilterSpace(placed, { k: 1, ox: 0, oy: 0, bounds: box });
  return layers.some(({ x, y, deviation, isInside }) => {
    if (isInside) return false;
    // The blur is invisible beyond this distance.
    const [left, top] = [x - 1.5 * deviation, y - 1.5 * deviation];
    const [right, bottom] = [x + box.w + 1.5 * deviation, y + box.h + 1.5 * deviation];
    const isIn = region.x <= left + 1 && region.y <= top + 1;
    return !isIn || region.x + region.w < right - 1 || region.y + region.h < bottom - 1;
  });
}

/**
 * Returns the filter with all flood and light colors as attributes, including those from styles and
 * `currentColor`.
 */
function withPlainColors(source: SvgSource, filter: Element): Element {
  const steps = [...filter.children];
  if (!steps.some(isColored)) return filter;
  const around = styleWhereDefined(source, filter);
  const copy = filter.cloneNode(true) as Element;
  for (const [i, step] of steps.entries()) {
    if (!isColored(step)) continue;
    const style = source.styleOf(step, around);
    for (const name of ['flood-color', 'flood-opacity', 'lighting-color'] as const) {
      const value = style[name].toLowerCase() === 'currentcolor' ? style.color : style[name];
      if (value) copy.children[i].setAttribute(name, value);
    }
  }
  return copy;
}

function isColored({ localName }: Element): boolean {
  return /^fe(?:Flood|DropShadow|DiffuseLighting|SpecularLighting)$/.test(localName);
}

/** Returns a copy with absolute coordinates, since percentages refer to the size of the original drawing. */
function inUserUnits(filter: Element, lengths: Lengths): Element {
  const copy = filter.cloneNode(true) as Element;
  const convert = (element: Element, missing: readonly string[] = []) => {
    for (const [i, name] of PLACES.entries()) {
      const text = element.getAttribute(name) ?? missing[i];
      const isAcross = name === 'x' || name === 'width';
      if (text) element.setAttribute(name, String(isAcross ? lengths.x(text) : lengths.y(text)));
    }
  };
  if (copy.getAttribute('filterUnits') === 'userSpaceOnUse') convert(copy, ['-10%', '-10%', '120%', '120%']);
  if (copy.getAttribute('primitiveUnits') !== 'objectBoundingBox')
    for (const step of copy.children) convert(step);
  return copy;
}

/** Parses JSON from a file. Returns an empty record for invalid text. */
export function parsedData(text: string | null): unknown {
  try {
    return JSON.parse(text ?? '') ?? {};
  } catch {
    return {};
  }
}

/** Returns the valid effects of an untrusted list. */
export function soundEffects(list: unknown): Effect[] {
  if (!Array.isArray(list)) return [];
  return list.flatMap(effect =>
    effect && typeof effect === 'object' ? (normalizeEffect(effect) ?? []) : [],
  );
}

function softness({ deviation, feather }: FilterLayer): number {
  return Math.hypot(deviation, feather);
}

function isObject({ x, y, color, isInside, darkness, opacity }: FilterLayer): boolean {
  return !color && !x && !y && !isInside && !darkness && opacity === 1;
}

function effectsOfLayers(layers: readonly FilterLayer[]): Effect[] {
  const object = layers.findLast(isObject);
  const effects: Effect[] = [];
  if (object?.deviation) effects.push({ type: 'blur', radius: object.deviation });
  if (object?.feather) effects.push({ type: 'feather', radius: object.feather });
  for (const layer of layers) if (!isObject(layer)) effects.push(effectOf(layer, object?.deviation ?? 0));
  return effects;
}

/** Converts a layer to an effect: an inner glow if it is inside the object, else a shadow. */
function effectOf({ mode, ...layer }: FilterLayer, objectDeviation: number): Effect {
  const { x, y, color, opacity, isInside, isInverse, darkness } = layer;
  // Effects are applied in sequence, so the object's own blur already softens its shadow.
  const deviation = Math.sqrt(Math.max(0, layer.deviation ** 2 - objectDeviation ** 2));
  const blending = { mode: BLEND_MODES.get(mode) ?? 'normal' };
  if (isInside)
    return {
      type: 'innerGlow',
      ...blending,
      blur: deviation,
      color: color ?? '#000000',
      opacity,
      source: isInverse ? 'edge' : 'center',
    };
  return {
    type: 'dropShadow',
    ...blending,
    x,
    y,
    blur: 2 * deviation,
    color: color ?? '#000000',
    opacity,
    ...(!color && { shadowFrom: 'darkness', darkness }),
  };
}
