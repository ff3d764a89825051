import { multiplyMatrix } from '../../../core/geometry/matrix';
import {
  type DeviceFamily,
  deviceColorSpace,
  parseColorSpace,
} from '../../../engines/pdf/objects/color-spaces';
import { PdfDict, PdfName, PdfStream, type PdfValue } from '../../../engines/pdf/objects/values';
import { blendModeFromPdf } from '../blend-modes';
import type { StateColor } from './graphics-state';
import {
  type ContentRun,
  matrixOf,
  num,
  numbersOf,
  type Operator,
  type OperatorTable,
  resource,
  type Work,
} from './operators';
import { preparePattern } from './patterns';
import { setSoftMask } from './soft-masks';

type Side = 'fill' | 'stroke';

/** Sets a color in gray, RGB or CMYK. */
const device =
  (side: Side, family: DeviceFamily): Operator =>
  ({ it, gs, resources, context }, args) => {
    if (context.uncolored) return;
    gs[side] = { space: deviceColorSpace(it.doc, family, resources), comps: numbersOf(args), pattern: null };
  };

const space =
  (side: Side): Operator =>
  ({ it, gs, resources, context }, [value]) => {
    if (context.uncolored) return;
    const chosen = parseColorSpace(it.doc, value, resources);
    gs[side] = { space: chosen, comps: chosen.initial, pattern: null };
  };

const color =
  (side: Side): Operator =>
  (run, args) => {
    const { gs, context } = run;
    if (context.uncolored) return undefined;
    const comps = numbersOf(args);
    const { space: current } = gs[side];
    if (!(args.at(-1) instanceof PdfName)) {
      gs[side] = { space: current, comps, pattern: null };
      return undefined;
    }
    return choosePattern(run, side, args.at(-1), { space: current, comps, pattern: null });
  };

/** Chooses a pattern and draws its tile at once, so that painting operators don't have to wait. */
function* choosePattern(
  { it, gs, resources, context }: ContentRun,
  side: Side,
  name: PdfValue | undefined,
  { space: current, comps }: StateColor,
): Work {
  const pattern = resource(resources, 'Pattern', name);
  if (!(pattern instanceof PdfDict || pattern instanceof PdfStream)) {
    // An unknown pattern paints nothing.
    gs[side] = { space: { ...current, none: true }, comps, pattern: null };
    return;
  }
  const chosen = { pattern, comps, space: current.base ?? null, base: context.base };
  gs[side] = { space: current, comps, pattern: chosen };
  yield* preparePattern(it, chosen, gs.forceWhite);
}

const numbersIn = (value: PdfValue | undefined) => (Array.isArray(value) ? numbersOf(value) : []);

export const STATE_OPERATORS: OperatorTable = {
  q(run) {
    run.saved.push(run.gs);
    run.gs = run.gs.clone();
  },
  Q(run) {
    run.gs = run.saved.pop() ?? run.gs;
  },
  cm({ gs }, args) {
    gs.ctm = multiplyMatrix(gs.ctm, matrixOf(args));
  },
  w({ gs }, args) {
    gs.lw = num(args, 0);
  },
  J({ gs }, args) {
    gs.cap = num(args, 0);
  },
  j({ gs }, args) {
    gs.join = num(args, 0);
  },
  M({ gs }, args) {
    gs.miter = num(args, 0);
  },
  d({ gs }, args) {
    gs.dash = numbersIn(args[0]);
    gs.dashPhase = num(args, 1);
  },
  gs: (run, [name]) => {
    const dict = resource(run.resources, 'ExtGState', name);
    return dict instanceof PdfDict ? extGState(run, dict) : undefined;
  },
  CS: space('stroke'),
  cs: space('fill'),
  SC: color('stroke'),
  SCN: color('stroke'),
  sc: color('fill'),
  scn: color('fill'),
  G: device('stroke', 'gray'),
  g: device('fill', 'gray'),
  RG: device('stroke', 'rgb'),
  rg: device('fill', 'rgb'),
  K: device('stroke', 'cmyk'),
  k: device('fill', 'cmyk'),
  d1({ context }) {
    context.uncolored = true;
  },
};

function* extGState(run: ContentRun, dict: PdfDict): Work {
  const { gs, it } = run;
  for (const key of dict.keys()) {
    const value = dict.get(key);
    const first = Array.isArray(value) ? it.doc.fetch(value[0]) : value;
    if (key === 'BM') gs.bm = blendModeFromPdf(first instanceof PdfName ? first.name : undefined);
    else if (key === 'SMask') yield* setSoftMask(run, value);
    else if (key === 'Font' && Array.isArray(value) && value.length > 1) {
      gs.font = yield* it.fontOf(value[0]);
      gs.size = num(value, 1) || gs.size;
    } else if (key === 'D') {
      gs.dash = numbersIn(first);
      gs.dashPhase = Array.isArray(value) ? num(value, 1) : 0;
    } else if (key === 'OP' && typeof value === 'boolean') {
      gs.overprintStroke = value;
      if (!dict.has('op')) gs.overprintFill = value;
    } else if (key === 'op' && typeof value === 'boolean') gs.overprintFill = value;
    else if (typeof value === 'number') setNumber(gs, key, value);
  }
}

function setNumber(gs: ContentRun['gs'], key: string, value: number): void {
  if (key === 'LW') gs.lw = value;
  else if (key === 'LC') gs.cap = value;
  else if (key === 'LJ') gs.join = value;
  else if (key === 'ML') gs.miter = value;
  else if (key === 'CA') gs.CA = value;
  else if (key === 'ca') gs.ca = value;
}
