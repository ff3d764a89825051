import type { PostScriptInterpreter } from '../interpreter';
import { type PsAction, PsError, PsName, type PsOperators, PsString } from '../objects';

const ofOne =
  (compute: (value: number) => number): PsAction =>
  ps =>
    ps.push(compute(ps.num()));

const ofTwo =
  (compute: (a: number, b: number) => number): PsAction =>
  ps => {
    const b = ps.num();
    ps.push(compute(ps.num(), b));
  };

const dividing = (compute: (a: number, b: number) => number): PsAction =>
  ofTwo((a, b) => {
    if (b === 0) throw new PsError('undefinedresult');
    return compute(a, b);
  });

const radians = (angle: number) => (angle * Math.PI) / 180;

/** Pops an operand for a comparison. Names and strings compare by their text. */
function comparable(ps: PostScriptInterpreter) {
  const object = ps.pop();
  if (!(object instanceof PsString)) return object instanceof PsName ? object.name : object;
  ps.charge(object.len);
  return object.text();
}

const equality =
  (wanted: boolean): PsAction =>
  ps => {
    const b = comparable(ps);
    ps.push((comparable(ps) === b) === wanted);
  };

type Ordered = number | string;

const ordering =
  (holds: (a: Ordered, b: Ordered) => boolean): PsAction =>
  ps => {
    const [b, a] = [comparable(ps), comparable(ps)];
    const areAlike = typeof a === typeof b && (typeof a === 'number' || typeof a === 'string');
    if (!areAlike) throw new PsError('typecheck');
    ps.push(holds(a as Ordered, b as Ordered));
  };

const bitwise =
  (ofNumbers: (a: number, b: number) => number, ofTruths: (a: boolean, b: boolean) => boolean): PsAction =>
  ps => {
    const [b, a] = [ps.pop(), ps.pop()];
    if (typeof a === 'boolean' && typeof b === 'boolean') ps.push(ofTruths(a, b));
    else if (typeof a === 'number' && typeof b === 'number') ps.push(ofNumbers(a, b));
    else throw new PsError('typecheck');
  };

export const NUMBER_OPERATORS: PsOperators = {
  add: ofTwo((a, b) => a + b),
  sub: ofTwo((a, b) => a - b),
  mul: ofTwo((a, b) => a * b),
  div: dividing((a, b) => a / b),
  idiv: dividing((a, b) => Math.trunc(a / b) + 0),
  mod: dividing((a, b) => (Math.trunc(a) % Math.trunc(b)) + 0),
  min: ofTwo(Math.min),
  max: ofTwo(Math.max),
  atan: ofTwo((a, b) => ((Math.atan2(a, b) * 180) / Math.PI + 360) % 360),
  exp: ofTwo((a, b) => a ** b),
  neg: ofOne(value => 0 - value),
  abs: ofOne(Math.abs),
  ceiling: ofOne(Math.ceil),
  floor: ofOne(Math.floor),
  round: ofOne(value => Math.floor(value + 0.5)),
  truncate: ofOne(Math.trunc),
  sqrt: ofOne(Math.sqrt),
  sin: ofOne(angle => Math.sin(radians(angle))),
  cos: ofOne(angle => Math.cos(radians(angle))),
  ln: ofOne(Math.log),
  log: ofOne(Math.log10),
  rand(ps) {
    ps.random = (ps.random * 1103515245 + 12345) & 0x7fffffff;
    ps.push(ps.random);
  },
  srand(ps) {
    ps.random = ps.int();
  },
  rrand: ps => ps.push(ps.random),
  eq: equality(true),
  ne: equality(false),
  gt: ordering((a, b) => a > b),
  ge: ordering((a, b) => a >= b),
  lt: ordering((a, b) => a < b),
  le: ordering((a, b) => a <= b),
  and: bitwise(
    (a, b) => a & b,
    (a, b) => a && b,
  ),
  or: bitwise(
    (a, b) => a | b,
    (a, b) => a || b,
  ),
  xor: bitwise(
    (a, b) => a ^ b,
    (a, b) => a !== b,
  ),
  not(ps) {
    const value = ps.pop();
    if (typeof value !== 'boolean' && typeof value !== 'number') throw new PsError('typecheck');
    ps.push(typeof value === 'boolean' ? !value : ~value);
  },
  bitshift: ofTwo((value, by) => (by >= 0 ? value << by : value >> -by)),
  true: ps => ps.push(true),
  false: ps => ps.push(false),
  null: ps => ps.push(null),
};
