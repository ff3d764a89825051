import { numberOr, parseNumberList, parseOpacity } from '../../../engines/svg/lengths';
import { resolveSvgColor } from '../../../engines/svg/svg-color';
import { FEATHER_STEPS } from '../feather-steps';

export interface Tint {
  /** Null keeps the colors of the object. */
  color: string | null;
  opacity: number;
}

/** A copy of the filtered object as one step of the filter draws it: moved, blurred, colored or clipped. */
export interface FilterLayer extends Tint {
  x: number;
  y: number;
  deviation: number;
  /** Shows the area outside the shape. */
  isInverse: boolean;
  /** Visible only inside the object. */
  isInside: boolean;
  /** How much darker than the object it is, from 0 to 1. */
  darkness: number;
  /** The CSS name of its blend mode. */
  mode: string;
  /** The blur radius of the object's edge, by which the layer is faded out. */
  feather: number;
}

/**
 * The result of a filter step: layers from bottom to top, or one color everywhere. Null if it can't be
 * expressed this way.
 */
type Result = readonly FilterLayer[] | Tint | null;

const OBJECT: FilterLayer = {
  x: 0,
  y: 0,
  deviation: 0,
  color: null,
  opacity: 1,
  isInverse: false,
  isInside: false,
  darkness: 0,
  mode: 'normal',
  feather: 0,
};
const SILHOUETTE: FilterLayer = { ...OBJECT, color: '#000000' };

/** Returns the layers that a filter draws. `isWhole` is false if some steps draw something else. */
export function filterLayers(steps: readonly Element[]): { layers: FilterLayer[]; isWhole: boolean } {
  const results = new Map<string, Result>([
    ['SourceGraphic', [OBJECT]],
    ['SourceAlpha', [SILHOUETTE]],
    ['BackgroundImage', []],
    ['BackgroundAlpha', []],
  ]);
  let last: Result = [OBJECT];
  let isWhole = true;
  const input = (step: Element, name = 'in'): Result => results.get(step.getAttribute(name) ?? '') ?? last;
  for (const step of steps) {
    last = resultOf(step, input);
    // Later steps continue without the result of an unsupported one.
    if (!last) [last, isWhole] = [[], false];
    const name = step.getAttribute('result');
    if (name) results.set(name, last);
  }
  return { layers: isTint(last) ? [] : [...last], isWhole: isWhole && !isTint(last) };
}

function resultOf(step: Element, input: (step: Element, name?: string) => Result): Result {
  const number = (name: string, missing = 0) => numberOr(step.getAttribute(name), missing);
  const first = () => input(step);
  switch (step.localName) {
    case 'feFlood':
      return floodOf(step, '#000000');
    case 'feGaussianBlur': {
      const [x = 0, y = x] = parseNumberList(step.getAttribute('stdDeviation'));
      if (isOneWay(x, y)) return null;
      const more = (x + y) / 2;
      return each(first(), layer => ({ ...layer, deviation: Math.hypot(layer.deviation, more) }));
    }
    case 'feOffset':
      return each(first(), layer => ({ ...layer, x: layer.x + number('dx'), y: layer.y + number('dy') }));
    case 'feDropShadow': {
      const [x = 2, y = x] = parseNumberList(step.getAttribute('stdDeviation') ?? '2');
      const shadow = { x: number('dx', 2), y: number('dy', 2), deviation: (x + y) / 2 };
      return over(
        each(first(), layer => ({ ...layer, ...shadow, ...floodOf(step, '#000000') })),
        first(),
      );
    }
    case 'feColorMatrix':
      return recolored(step, first());
    case 'feComponentTransfer':
      return transferred(step, first());
    case 'feMerge':
      return [...step.children].reduce<Result>((below, node) => over(below, input(node)), []);
    case 'feBlend': {
      const mode = step.getAttribute('mode') ?? 'normal';
      return over(
        input(step, 'in2'),
        each(first(), layer => ({ ...layer, mode })),
      );
    }
    case 'feComposite':
      return composed(step, first(), input(step, 'in2'));
    case 'feTile':
      return first();
    default:
      return null;
  }
}

/** Returns whether a blur is mainly in one direction, for which there is no equivalent effect. */
export function isOneWay(x: number, y: number): boolean {
  return 3 * Math.min(x, y) < Math.max(x, y);
}

function isTint(result: Result): result is Tint {
  return !!result && !Array.isArray(result);
}

function each(result: Result, change: (layer: FilterLayer) => FilterLayer): Result {
  return result && !isTint(result) ? result.map(change) : result;
}

function over(below: Result, above: Result): Result {
  if (!below || !above) return null;
  // A transparent flood has no effect here.
  const [a, b] = [below, above].map(result => (isTint(result) ? (result.opacity > 0 ? null : []) : result));
  return a && b && [...a, ...b];
}

function composed(step: Element, first: Result, second: Result): Result {
  const k = (index: number) => numberOr(step.getAttribute(`k${index}`), 0);
  const operator = step.getAttribute('operator') ?? 'over';
  if (operator === 'over') return over(second, first);
  if (operator === 'in') return within(first, second);
  if (operator === 'out') return outOf(first, second);
  if (operator === 'atop') return over(second, within(first, second));
  if (operator !== 'arithmetic' || k(4)) return null;
  if (k(1)) return k(2) || k(3) ? null : within(first, second);
  if (k(2) < 0) return outOf(second, first);
  return k(3) < 0 ? outOf(first, second) : over(second, first);
}

/** Returns the layer of a result that has exactly one. */
function single(result: Result): FilterLayer | null {
  return result && !isTint(result) && result.length === 1 ? result[0] : null;
}

function isUnmoved({ x, y, deviation, isInverse }: FilterLayer): boolean {
  return !x && !y && !deviation && !isInverse;
}

/** Returns the first result clipped to the second. */
function within(first: Result, second: Result): Result {
  if (isTint(first)) return each(second, layer => tinted(layer, first));
  const [shown, area] = [single(first), single(second)];
  if (!shown || !area)
    return second && !isTint(second) && second.some(isUnmoved) ? each(first, cutInside) : null;
  if (isUnmoved(area)) return [isUnmoved(shown) ? shown : cutInside(shown)];
  if (!isUnmoved(shown)) return null;
  if (!area.x && !area.y && !area.isInverse) return [{ ...shown, feather: area.deviation }];
  return [{ ...area, ...tintOf(shown), isInside: true }];
}

/** Returns the first result without the area of the second. */
function outOf(first: Result, second: Result): Result {
  if (isTint(first)) return each(second, layer => ({ ...tinted(layer, first), isInverse: !layer.isInverse }));
  const [shown, area] = [single(first), single(second)];
  if (!shown || !area) return null;
  // The object is drawn above its shadow anyway, so it needn't be cut out.
  if (isUnmoved(area)) return isUnmoved(shown) ? [] : [shown];
  return isUnmoved(shown) ? [{ ...area, ...tintOf(shown), isInverse: true, isInside: true }] : null;
}

function cutInside(layer: FilterLayer): FilterLayer {
  return { ...layer, isInside: true };
}

function tinted(layer: FilterLayer, { color, opacity }: Tint): FilterLayer {
  return { ...layer, color, opacity: layer.opacity * opacity };
}

function tintOf({ color, opacity }: Tint): Tint {
  return { color, opacity };
}

/**
 * Applies a color matrix that results in a single color, or only changes the opacity. Returns null for any
 * other.
 */
function recolored(step: Element, result: Result): Result {
  const values = parseNumberList(step.getAttribute('values'));
  if ((step.getAttribute('type') ?? 'matrix') !== 'matrix' || values.length !== 20) return null;
  // Matrices that sharpen soft edges or derive opacity from color are neither.
  if ((values[18] && values[19]) || values[15] || values[16] || values[17]) return null;
  const rows = [0, 5, 10].map(start => values.slice(start, start + 5));
  const opacity = Math.min(1, Math.max(0, values[18] || values[19]));
  const keeps = rows.every((row, i) => row.every((value, k) => value === (i === k ? 1 : 0)));
  const isFlat = rows.every(([r, g, b]) => !r && !g && !b);
  if (!keeps && !isFlat) return null;
  const shares = rows.map(([, , , alpha, always]) => Math.min(1, Math.max(0, alpha + always)) * 100);
  const color = keeps ? null : resolveSvgColor(`rgb(${shares.map(share => `${share}%`).join()})`)!.hex;
  return each(result, layer => tinted(layer, { color: color ?? layer.color, opacity }));
}

/**
 * Applies `feComponentTransfer` if it inverts a shape, changes its opacity, or darkens it. Returns null
 * otherwise.
 */
function transferred(step: Element, result: Result): Result {
  const channel = (name: string) =>
    [...step.children].findLast(({ localName }) => localName === `feFunc${name}`);
  const [red, green, blue] = ['R', 'G', 'B'].map(name => shareLeft(channel(name)));
  // Different factors, or brighter colors, are no shadow.
  if (red === null || red !== green || red !== blue) return null;
  const darkened = each(result, layer => ({ ...layer, darkness: 1 - (1 - layer.darkness) * red }));
  const alpha = channel('A');
  const values = parseNumberList(alpha?.getAttribute('tableValues'));
  if (alpha?.getAttribute('type') === 'table' && values[0] === 1 && values.at(-1) === 0)
    return each(darkened, layer => ({ ...layer, isInverse: !layer.isInverse }));
  const opacity = isFeathering(alpha) ? 1 : shareLeft(alpha);
  return opacity === null ? null : each(darkened, layer => ({ ...layer, opacity: layer.opacity * opacity }));
}

/** Returns whether a function is one of the steps by which this program's files feather an object. */
function isFeathering(channel: Element | undefined): boolean {
  const value = (name: string) => numberOr(channel?.getAttribute(name), 0);
  return Object.values(FEATHER_STEPS).some(
    ({ slope, intercept }) => value('slope') === slope && value('intercept') === intercept,
  );
}

/** Returns the factor from 0 to 1 by which a function scales its channel; null for any other function. */
function shareLeft(channel: Element | undefined): number | null {
  const type = channel?.getAttribute('type') ?? 'identity';
  if (!channel || type === 'identity') return 1;
  const slope = numberOr(channel.getAttribute('slope'), 1);
  const isShare = type === 'linear' && slope >= 0 && slope <= 1;
  return isShare && !numberOr(channel.getAttribute('intercept'), 0) ? slope : null;
}

function floodOf(element: Element, missing: string): Tint & { color: string } {
  const text = element.getAttribute('flood-color');
  const { hex, alpha } = resolveSvgColor(text ?? missing) ?? { hex: '#000000', alpha: 1 };
  return { color: hex, opacity: parseOpacity(element.getAttribute('flood-opacity')) * alpha };
}
