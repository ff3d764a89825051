import {
  applyLinear,
  applyMatrix,
  identityMatrix,
  invertMatrix,
  multiplyMatrix,
  rotateMatrix,
  scaleMatrix,
  translateMatrix,
} from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { PsGraphicsState } from '../graphics-state';
import type { PostScriptInterpreter } from '../interpreter';
import { answerMatrix, numbersIn, readMatrix } from '../matrices';
import { type PsAction, PsArray, PsError, PsLimitError, type PsOperators, PsRecord } from '../objects';

/**
 * Device pixels per point. Programs round positions and widths to whole pixels, which must not be visible. A
 * power of two keeps all other values exact.
 */
const DOTS = 128;

/** Returns the matrix from device pixels, in which programs calculate, to the document. */
const device = ({ base }: PostScriptInterpreter): Matrix =>
  multiplyMatrix(base, scaleMatrix(1 / DOTS, 1 / DOTS));

/** Returns the matrix from user space to device pixels. */
const current = (ps: PostScriptInterpreter): Matrix => multiplyMatrix(invertMatrix(device(ps)), ps.gs.ctm);

/** Creates an operator that transforms user space, or writes the matrix into an array if one is given. */
const changing =
  (make: (ps: PostScriptInterpreter) => Matrix): PsAction =>
  ps => {
    const into = ps.os.at(-1) instanceof PsArray ? ps.pop() : null;
    const matrix = make(ps);
    if (into) answerMatrix(ps, into, matrix);
    else ps.gs.ctm = multiplyMatrix(ps.gs.ctm, matrix);
  };

/** Creates an operator that maps a point or distance by the current matrix, or by a given one. */
const mapping =
  (apply: typeof applyMatrix, isInverse = false): PsAction =>
  ps => {
    const matrix = ps.os.at(-1) instanceof PsArray ? readMatrix(ps.pop()) : current(ps);
    const y = ps.num();
    const mapped = apply(isInverse ? invertMatrix(matrix) : matrix, ps.num(), y);
    ps.push(mapped.x);
    ps.push(mapped.y);
  };

export function saveState(ps: PostScriptInterpreter): void {
  if (ps.gstack.length >= MOST_SAVED) throw new PsLimitError('gsave');
  ps.gstack.push(ps.gs);
  ps.gs = ps.gs.clone();
}

function takeState(ps: PostScriptInterpreter): PsRecord<PsGraphicsState> {
  const state = ps.pop();
  if (!(state instanceof PsRecord && state.value instanceof PsGraphicsState)) throw new PsError('typecheck');
  return state as PsRecord<PsGraphicsState>;
}

const MOST_SAVED = 20_000;

type NumberField = 'lw' | 'cap' | 'join' | 'miter';
const setting =
  (field: NumberField): PsAction =>
  ps => {
    const value = ps.num();
    ps.gs[field] = field === 'cap' || field === 'join' ? Math.trunc(value) : value;
  };
const asking =
  (field: NumberField): PsAction =>
  ps =>
    ps.push(ps.gs[field]);

export const STATE_OPERATORS: PsOperators = {
  gsave: saveState,
  grestore(ps) {
    ps.gs = ps.gstack.pop() ?? ps.gs;
  },
  grestoreall(ps) {
    ps.gs = ps.gstack[0] ?? ps.gs;
    ps.gstack.length = 0;
  },
  initgraphics(ps) {
    ps.gs = ps.newState();
  },
  gstate: ps => ps.push(new PsRecord('gstatetype', ps.gs.clone())),
  currentgstate(ps) {
    const state = takeState(ps);
    state.value = ps.gs.clone();
    ps.push(state);
  },
  setgstate(ps) {
    ps.gs = takeState(ps).value.clone();
  },

  setlinewidth: setting('lw'),
  currentlinewidth: asking('lw'),
  setlinecap: setting('cap'),
  currentlinecap: asking('cap'),
  setlinejoin: setting('join'),
  currentlinejoin: asking('join'),
  setmiterlimit: setting('miter'),
  currentmiterlimit: asking('miter'),
  setdash(ps) {
    const phase = ps.num();
    ps.gs.dash = numbersIn(ps.pop());
    ps.gs.dashPhase = phase;
  },
  currentdash(ps) {
    ps.push(new PsArray([...ps.gs.dash]));
    ps.push(ps.gs.dashPhase);
  },
  setoverprint(ps) {
    ps.gs.overprintFill = ps.gs.overprintStroke = ps.pop() === true;
  },
  currentoverprint: ps => ps.push(ps.gs.overprintFill),

  matrix: ps => ps.push(new PsArray([...identityMatrix()])),
  identmatrix: ps => answerMatrix(ps, ps.pop(), identityMatrix()),
  defaultmatrix: ps => answerMatrix(ps, ps.pop(), scaleMatrix(DOTS, DOTS)),
  currentmatrix: ps => answerMatrix(ps, ps.pop(), current(ps)),
  setmatrix(ps) {
    ps.gs.ctm = multiplyMatrix(device(ps), readMatrix(ps.pop()));
  },
  initmatrix(ps) {
    ps.gs.ctm = ps.base;
  },
  concat(ps) {
    ps.gs.ctm = multiplyMatrix(ps.gs.ctm, readMatrix(ps.pop()));
  },
  translate: changing(ps => {
    const y = ps.num();
    return translateMatrix(ps.num(), y);
  }),
  scale: changing(ps => {
    const y = ps.num();
    return scaleMatrix(ps.num(), y);
  }),
  rotate: changing(ps => rotateMatrix(ps.num())),
  concatmatrix(ps) {
    const [into, second, first] = [ps.pop(), readMatrix(ps.pop()), readMatrix(ps.pop())];
    answerMatrix(ps, into, multiplyMatrix(second, first));
  },
  invertmatrix(ps) {
    const into = ps.pop();
    answerMatrix(ps, into, invertMatrix(readMatrix(ps.pop())));
  },
  transform: mapping(applyMatrix),
  itransform: mapping(applyMatrix, true),
  dtransform: mapping(applyLinear),
  idtransform: mapping(applyLinear, true),
};
