import type { GradientStop } from '../../../core/document/paint-types';
import type { PdfColorSpace } from '../../../engines/pdf/objects/color-spaces';
import type { PdfFunction } from '../../../engines/pdf/objects/functions';
import { dictOf, type PdfResolver, type PdfValue } from '../../../engines/pdf/objects/values';
import type { FileColors } from './file-colors';

/** A stretch of a shading without a break in its colours. */
interface Piece {
  from: number;
  to: number;
  /** How many places in it have to be looked at. */
  steps: number;
  /** Whether components run evenly from one end to the other. */
  isEven: boolean;
}

const STEPS = 64;
const MOST_STEPS = 1024;
const DEEPEST = 4;
/** How much a channel from 0 to 1 may differ from a straight line. */
const TOLERANCE = 1.5 / 255;

export interface ShadingColors {
  space: PdfColorSpace;
  /** Null where the components are the place itself. */
  compute: PdfFunction | null;
  /** What `compute` was made of. */
  source: PdfValue | undefined;
  domain: readonly [number, number];
}

/** The stops between which the colours of a shading run as straight as the eye can tell. */
export function functionStops(
  { space, compute, source, domain: [start, end] }: ShadingColors,
  doc: PdfResolver | null,
  colors: FileColors,
  opacity: number,
): GradientStop[] {
  const span = end - start || 1;
  const componentsAt = (t: number) => compute?.([t]) ?? [t];
  const stopAt = (t: number, place: number): GradientStop =>
    colors.colored(
      { offset: Math.min(1, Math.max(0, (place - start) / span)), opacity },
      space,
      componentsAt(t),
    );
  const hasInk = (t: number) => {
    const components = componentsAt(t);
    return !!(space.toSpot?.(components) || space.toCmyk?.(components));
  };

  const stops: GradientStop[] = [];
  for (const { from, to, steps, isEven } of piecesOf(doc, source, start, end, DEEPEST)) {
    // At a break both colours meet, and functions answer the one behind it.
    const last = to === end ? to : to - (to - from) * 1e-7;
    // Inks that run evenly are kept as such: what lies between them has no plate of its own.
    const keepsInks = isEven && space.kind !== 'gray' && hasInk(from) && hasInk(last);
    const places = keepsInks
      ? [from, last]
      : straightened(from, last, steps, t => space.toRGB(componentsAt(t)));
    const added = places.map((t, i) => stopAt(t, i === places.length - 1 ? to : t));
    if (stops.at(-1)?.color === added[0].color) added.shift();
    stops.push(...added);
  }
  return stops;
}

/** The places from one to another at which a colour turns away from the straight line. */
function straightened(from: number, to: number, steps: number, colorAt: (t: number) => number[]): number[] {
  const places = Array.from({ length: steps + 1 }, (_, i) =>
    i === steps ? to : from + ((to - from) * i) / steps,
  );
  const colors = places.map(colorAt);
  const kept = new Set([0, steps]);
  const open: [number, number][] = [[0, steps]];
  for (let pair = open.pop(); pair; pair = open.pop()) {
    const [first, last] = pair;
    let worst = TOLERANCE;
    let at = -1;
    for (let i = first + 1; i < last; i++)
      for (let k = 0; k < 3; k++) {
        const straight =
          colors[first][k] + ((colors[last][k] - colors[first][k]) * (i - first)) / (last - first);
        const miss = Math.abs(colors[i][k] - straight);
        if (miss <= worst) continue;
        worst = miss;
        at = i;
      }
    if (at < 0) continue;
    kept.add(at);
    open.push([first, at], [at, last]);
  }
  return places.filter((_, i) => kept.has(i));
}

/** Takes a function apart where its colours may jump or turn. */
function piecesOf(
  doc: PdfResolver | null,
  source: PdfValue | undefined,
  from: number,
  to: number,
  depth: number,
): Piece[] {
  const value = doc?.fetch(source) ?? source;
  const whole: Piece = { from, to, steps: STEPS, isEven: false };
  if (value === undefined || value === null) return [{ ...whole, isEven: true }];
  if (Array.isArray(value)) {
    const parts = value.map(each => piecesOf(doc, each, from, to, depth));
    const breaks = new Set(parts.flat().map(piece => piece.from));
    const steps = Math.max(...parts.flat().map(piece => piece.steps));
    const isEven = parts.flat().every(piece => piece.isEven);
    return cut(whole, [...breaks]).map(piece => ({ ...piece, steps, isEven }));
  }
  const dict = dictOf(value);
  const type = dict?.num('FunctionType', -1);
  if (type === 2) return [{ ...whole, isEven: dict!.num('N', 1) === 1 }];
  if (type === 0) {
    const [samples = 2] = dict!.numbers('Size') ?? [];
    return [{ ...whole, steps: Math.min(MOST_STEPS, Math.max(STEPS, Math.floor(samples) - 1)) }];
  }
  if (type !== 3 || !depth) return [whole];
  const encode = dict!.numbers('Encode') ?? [];
  const functions = dict!.array('Functions') ?? [];
  const [low = 0, high = 1] = dict!.numbers('Domain') ?? [];
  const bounds = (dict!.numbers('Bounds') ?? []).slice(0, functions.length - 1);
  return functions.flatMap((inner, k): Piece[] => {
    const [a, b] = [k ? bounds[k - 1] : low, bounds[k] ?? high];
    if (a === b) return [];
    const [x, y] = [encode[2 * k] ?? 0, encode[2 * k + 1] ?? 1];
    const back = (t: number) => (x === y ? a : a + ((t - x) / (y - x)) * (b - a));
    const pieces = piecesOf(doc, inner, Math.min(x, y), Math.max(x, y), depth - 1);
    const mapped = pieces.map(piece => ({ ...piece, from: back(piece.from), to: back(piece.to) }));
    const ordered =
      x > y ? mapped.toReversed().map(piece => ({ ...piece, from: piece.to, to: piece.from })) : mapped;
    // What leaves the function's own domain stands still there.
    const [least = 0, most = 1] = dictOf(doc?.fetch(inner) ?? inner)?.numbers('Domain') ?? [];
    const isInside = Math.min(x, y) >= least && Math.max(x, y) <= most;
    return ordered.flatMap(piece => clipped({ ...piece, isEven: piece.isEven && isInside }, from, to));
  });
}

function cut(piece: Piece, breaks: readonly number[]): Piece[] {
  const inner = breaks.filter(at => at > piece.from && at < piece.to).sort((a, b) => a - b);
  const places = [piece.from, ...inner, piece.to];
  return inner.length ? places.slice(1).map((to, i) => ({ ...piece, from: places[i], to })) : [piece];
}

/** What of a piece lies between two places, the first of which may be the larger one. */
function clipped(piece: Piece, start: number, end: number): Piece[] {
  const [low, high] = [Math.min(start, end), Math.max(start, end)];
  const from = Math.max(low, piece.from);
  const to = Math.min(high, piece.to);
  return to > from ? [{ ...piece, from, to }] : [];
}
