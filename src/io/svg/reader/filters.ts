import { scaledEffects } from '../../../core/document/effect-lengths';
import type { Effect } from '../../../core/document/node';
import { applyLinear, matrixScaleFactor } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { normalizeEffect } from '../../../core/live/effect-types';
import { FilterSpace } from '../../../engines/filters/svg/filter-space';
import { markupOf, nameOfFilter, readFilter } from '../../../engines/filters/svg/parse-svg-filter';
import { BLEND_MODES } from './blend-modes';
import { boxUnits } from './clip-geometry';
import type { ComputedStyle } from './computed-style';
import { styleWhereDefined } from './defined-style';
import { type FilterLayer, filterLayers } from './filter-layers';
import { Lengths, type SvgSource } from './svg-source';

/**
 * The program's own effects of an element: those that the writer noted down beside the filter, or else what the filter
 * draws. `ctm` brings lengths to points; `made` is what the element became.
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
  const referenced = source.referenced(value, 'filter');
  if (!referenced) {
    if (!/^url\(/i.test(value)) source.art.warn('CSS filter functions were ignored.');
    return [];
  }
  if (!referenced.children.length) return [];
  const filter = withPlainColors(source, referenced);
  const { layers, isWhole } = filterLayers([...filter.children]);
  const units = boxUnits(source, ctm, made);
  const box = units && { x: units[4], y: units[5], w: units[0], h: units[3] };
  const top = layers.findLast(layer => !layer.isInside);
  // Effects follow each other, so that no shadow is sharper than its object.
  const isSharper = layers.some(({ deviation }) => deviation < (top?.deviation ?? 0));
  // Inner glows of the program come from all sides: people see it where a shadow lies further aside than it is soft.
  const isAside = layers.some(({ isInside, x, y, deviation }) => isInside && Math.hypot(x, y) > deviation);
  const isKnown = isWhole && top && isObject(top) && !isSharper && !isAside;
  if (isKnown && !(box && isCut(filter, layers, box)))
    return effectsOfLayers(layers).map(effect => shadowAlong(ctm, scaledEffects([effect], scale)[0]));
  // What only the filter itself can tell, with the box of the object that its numbers are meant for.
  const kept = normalizeEffect({
    ...{ type: 'svgFilter', name: nameOfFilter(filter) || filter.id, box, scale, axes: axesOf(ctm, scale) },
    markup: markupOf(inUserUnits(filter, new Lengths(source, style))),
  });
  if (!kept) source.art.warn('Some filter effects are not supported and were left out.');
  return kept ? [kept] : [];
}

/** Where the axes of a space lead on the page, without its scale; null for upright ones. */
function axesOf(ctm: Matrix, scale: number): number[] | null {
  const axes = ctm.slice(0, 4).map(value => value / scale);
  return axes.some((value, i) => Math.abs(value - [1, 0, 0, 1][i]) > 1e-3) ? axes : null;
}

/** Shadows fall in a direction of the page. */
function shadowAlong(ctm: Matrix, effect: Effect): Effect {
  const { x, y } = effect;
  if (typeof x !== 'number' || typeof y !== 'number') return effect;
  const scale = matrixScaleFactor(ctm) || 1;
  return { ...effect, ...applyLinear(ctm, x / scale, y / scale) };
}

const PLACES = ['x', 'y', 'width', 'height'] as const;

/** Whether a filter shows less of its layers than shadows and blurs of the program would, or only a part of a step. */
function isCut(filter: Element, layers: readonly FilterLayer[], box: Rect): boolean {
  const isWhole = (step: Element) =>
    PLACES.every(name => /^$|^(0|100)%$/.test(step.getAttribute(name) ?? ''));
  const isInBox = filter.getAttribute('primitiveUnits') === 'objectBoundingBox';
  if (isInBox || ![...filter.children].every(isWhole)) return true;
  // Where nobody chose a region, nobody wants shadows to end at it.
  if (!PLACES.some(name => filter.hasAttribute(name))) return false;
  const placed = { filter: readFilter(filter), box, scale: 1 };
  const { region } = new FilterSpace(placed, { k: 1, ox: 0, oy: 0, bounds: box });
  return layers.some(({ x, y, deviation, isInside }) => {
    if (isInside) return false;
    // Further out nobody misses anything.
    const [left, top] = [x - 1.5 * deviation, y - 1.5 * deviation];
    const [right, bottom] = [x + box.w + 1.5 * deviation, y + box.h + 1.5 * deviation];
    const isIn = region.x <= left + 1 && region.y <= top + 1;
    return !isIn || region.x + region.w < right - 1 || region.y + region.h < bottom - 1;
  });
}

/** The filter with the colours of its floods and lights as attributes, also those that a style or the text colour says. */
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

/** A copy whose places are plain numbers: nobody else knows how large the drawing is that shares are meant of. */
function inUserUnits(filter: Element, lengths: Lengths): Element {
  const copy = filter.cloneNode(true) as Element;
  const convert = (element: Element) => {
    for (const name of PLACES) {
      const text = element.getAttribute(name);
      const isAcross = name === 'x' || name === 'width';
      if (text) element.setAttribute(name, String(isAcross ? lengths.x(text) : lengths.y(text)));
    }
  };
  if (copy.getAttribute('filterUnits') === 'userSpaceOnUse') convert(copy);
  if (copy.getAttribute('primitiveUnits') !== 'objectBoundingBox') [...copy.children].forEach(convert);
  return copy;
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
