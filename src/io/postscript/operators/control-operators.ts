/*
 * Gives programs their control flow, type checks and conversions, as a table of actions on the
 * interpreter's operand stack. Loops don't run their bodies themselves: they enter a LoopFrame
 * whose callback pushes the operands of one turn and returns the body, or returns undefined to end
 * the loop. Operands are popped from the top down, so the order of the pops has to mirror the
 * order in which a program writes them.
 */
import { LoopFrame, StoppedFrame } from '../frames';
import type { PostScriptInterpreter } from '../interpreter';
import {
  PsArray,
  PsDict,
  PsError,
  PsFile,
  PsMark,
  PsName,
  type PsObject,
  PsOperator,
  type PsOperators,
  PsQuitSignal,
  PsRecord,
  PsStopSignal,
  PsString,
  psKeyObject,
  withExecFlag,
} from '../objects';
import { parsePsNumber } from '../scanner';

/** The maximum number of iterations of a loop. */
const MOST_TURNS = 1_000_000;

/**
 * Records carry their own type name, while the other classes are tried in turn with instanceof.
 * Numbers are told apart by value, so 2.0 counts as an integer.
 */
function typeOf(object: PsObject): string {
  if (typeof object === 'number') return Number.isInteger(object) ? 'integertype' : 'realtype';
  if (typeof object === 'boolean') return 'booleantype';
  if (object === null) return 'nulltype';
  if (object instanceof PsRecord) return object.type;
  const kinds = [
    [PsName, 'nametype'],
    [PsString, 'stringtype'],
    [PsArray, 'arraytype'],
    [PsDict, 'dicttype'],
    [PsOperator, 'operatortype'],
    [PsMark, 'marktype'],
    [PsFile, 'filetype'],
  ] as const;
  return kinds.find(([kind]) => object instanceof kind)?.[1] ?? 'nametype';
}

/** Returns the text that a program gets for an object. */
function textOf(object: PsObject): string {
  if (object instanceof PsName || object instanceof PsOperator) return object.name;
  if (object instanceof PsString) return object.text();
  return typeof object === 'number' || typeof object === 'boolean' ? String(object) : '--nostringval--';
}

/** Writes a text into a string, as far as it fits, and pushes the part that was written. */
function write(ps: PostScriptInterpreter, into: PsObject, text: string): void {
  if (!(into instanceof PsString)) throw new PsError('typecheck');
  const length = Math.min(text.length, into.len);
  for (let i = 0; i < length; i++) into.set(i, text.charCodeAt(i));
  ps.push(into.part(0, length));
}

/**
 * Puts a value that isn't a string back on the stack, so that num() takes it with its own checks.
 * Strings are parsed without the white space around them.
 */
function toNumber(ps: PostScriptInterpreter): number {
  const value = ps.pop();
  if (!(value instanceof PsString)) {
    ps.push(value);
    return ps.num();
  }
  const number = parsePsNumber(value.text().trim());
  if (number === null) throw new PsError('typecheck');
  return number;
}

function forEach(ps: PostScriptInterpreter): void {
  const [body, object] = [ps.pop(), ps.pop()];
  let i = 0;
  if (object instanceof PsDict) {
    ps.allocate(32 * object.map.size);
    // The entries are copied before the first turn, so a body that adds or removes keys doesn't
    // change which pairs it gets.
    const entries = [...object.map];
    ps.enter(
      new LoopFrame(() => {
        if (i >= entries.length) return undefined;
        const [key, value] = entries[i++];
        ps.push(psKeyObject(key));
        ps.push(value);
        return body;
      }),
    );
  } else if (object instanceof PsArray || object instanceof PsString)
    ps.enter(
      new LoopFrame(() => {
        if (i >= object.len) return undefined;
        ps.push(object.get(i++));
        return body;
      }),
    );
}

/**
 * Access rights aren't tracked, so operators that would restrict an object hand it back as it was.
 */
const leaveIt = (ps: PostScriptInterpreter) => ps.push(ps.pop());
const isAllowed = (ps: PostScriptInterpreter) => {
  ps.pop();
  ps.push(true);
};

export const CONTROL_OPERATORS: PsOperators = {
  exec: ps => ps.exec(ps.pop()),
  if(ps) {
    const body = ps.pop();
    return ps.bool() ? ps.exec(body) : undefined;
  },
  ifelse(ps) {
    const [otherwise, body] = [ps.pop(), ps.pop()];
    return ps.exec(ps.bool() ? body : otherwise);
  },
  for(ps) {
    const body = ps.pop();
    const [limit, step, start] = [ps.num(), ps.num(), ps.num()];
    let value = start;
    // A step of zero would never move the value, so the count starts at its maximum and the body
    // doesn't run. Otherwise 1 2 6 gives 1, 3 and 5, and 7 ends the loop.
    let turns = step === 0 ? MOST_TURNS : 0;
    ps.enter(
      new LoopFrame(() => {
        if (turns++ >= MOST_TURNS || !(step > 0 ? value <= limit : value >= limit)) return undefined;
        ps.push(value);
        value += step;
        return body;
      }),
    );
  },
  repeat(ps) {
    const body = ps.pop();
    // A count of zero or less runs nothing, since the count is tested before each turn.
    let left = ps.int();
    ps.enter(new LoopFrame(() => (left-- > 0 ? body : undefined)));
  },
  loop(ps) {
    const body = ps.pop();
    let turns = 0;
    ps.enter(new LoopFrame(() => (turns++ < MOST_TURNS ? body : undefined)));
  },
  forall: forEach,
  exit: ps => ps.exitLoop(),
  stop() {
    throw new PsStopSignal();
  },
  stopped(ps) {
    const body = ps.pop();
    // The frame has to be entered before the body is executed, so that it lies beneath the body
    // and is there when a stop is thrown.
    ps.enter(new StoppedFrame(ps.gstack.length));
    return ps.exec(body);
  },
  quit() {
    throw new PsQuitSignal();
  },
  countexecstack: ps => ps.push(ps.depth),
  execstack: leaveIt,

  type: ps => ps.push(ps.names.intern(typeOf(ps.pop()), true)),
  cvlit: ps => ps.push(withExecFlag(ps.pop(), false)),
  cvx: ps => ps.push(withExecFlag(ps.pop(), true)),
  xcheck(ps) {
    const object = ps.pop();
    // The test for null is needed because its typeof is 'object' too, and the in operator would
    // throw on it.
    const isExecutable = typeof object === 'object' && object !== null && 'exec' in object && object.exec;
    ps.push(isExecutable || object instanceof PsOperator);
  },
  readonly: leaveIt,
  executeonly: leaveIt,
  noaccess: leaveIt,
  rcheck: isAllowed,
  wcheck: isAllowed,
  cvi: ps => ps.push(Math.trunc(toNumber(ps))),
  cvr: ps => ps.push(toNumber(ps)),
  cvn(ps) {
    const object = ps.pop();
    const text = textOf(object);
    ps.allocate(text.length);
    ps.push(ps.names.intern(text, object instanceof PsString && object.exec));
  },
  cvs(ps) {
    const into = ps.pop();
    write(ps, into, textOf(ps.pop()));
  },
  cvrs(ps) {
    const into = ps.pop();
    const radix = ps.int();
    // The shift turns negative numbers into unsigned 32-bit values, so -1 in radix 16 becomes
    // FFFFFFFF.
    write(ps, into, (ps.int() >>> 0).toString(radix).toUpperCase());
  },
};
