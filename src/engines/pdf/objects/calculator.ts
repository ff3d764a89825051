/*
 * Turns the text of a small stack language into nested arrays and executes them. `parseCalculator`
 * builds the program, `runCalculator` walks it and handles numbers and conditions, and `apply`
 * looks up the other words by name. The caller's stack is changed in place: it supplies the inputs
 * and holds the results afterwards. Running doesn't change the program, so one parsed program can
 * serve many runs.
 */
import { PdfLexer } from './lexer';
import { EOF, isCommand, PdfCommand } from './values';

/** The program of a calculator function. Lists are procedures, and null does nothing. */
export type CalculatorProgram = (number | PdfCommand | CalculatorProgram | null)[];
type Operand = number | boolean;

const DEEPEST = 50;
/** The maximum size of the stack, which a program could otherwise double with each word. */
const MOST_OPERANDS = 1000;

export function parseCalculator(bytes: Uint8Array): CalculatorProgram {
  const lexer = new PdfLexer(bytes);
  if (!isCommand(lexer.next(), '{')) throw new Error('Bad calculator function');
  const program: CalculatorProgram = [];
  const open = [program];
  // Ends when the outermost brace closes. At the end of the data, unclosed procedures are kept as
  // they are.
  for (let token = lexer.next(); token !== EOF && open.length; token = lexer.next()) {
    const current = open[open.length - 1];
    if (isCommand(token, '{')) {
      const procedure: CalculatorProgram = [];
      // The parent holds the same array that is filled later, so nothing needs attaching when the
      // brace closes.
      current.push(procedure);
      open.push(procedure);
    } else if (isCommand(token, '}')) open.pop();
    else current.push(typeof token === 'number' || token instanceof PdfCommand ? token : null);
  }
  return program;
}

/** Runs a program on a stack of operands. The last one is the top. */
export function runCalculator(program: CalculatorProgram, stack: Operand[], depth = 0): void {
  if (depth > DEEPEST) throw new Error('Too deep');
  for (let i = 0; i < program.length; i++) {
    const step = program[i];
    if (typeof step === 'number') stack.push(step);
    else if (Array.isArray(step)) {
      // A procedure runs only if its condition word follows. Otherwise it is skipped without
      // touching the stack.
      const other = program[i + 1];
      if (Array.isArray(other) && isCommand(program[i + 2], 'ifelse')) {
        // False, 0, NaN and an empty stack all choose the second procedure.
        runCalculator(stack.pop() ? step : other, stack, depth + 1);
        i += 2;
      } else if (isCommand(other, 'if')) {
        if (stack.pop()) runCalculator(step, stack, depth + 1);
        i++;
      }
    } else if (step) apply(step.cmd, stack);
    if (stack.length > MOST_OPERANDS) throw new Error('Too many operands');
  }
}

const degrees = (angle: number) => (angle * 180) / Math.PI;
const radians = (angle: number) => (angle * Math.PI) / 180;

const OF_ONE: Readonly<Record<string, (value: number) => Operand>> = {
  abs: Math.abs,
  // Subtracting gives 0 for 0, where `-value` would give -0 and turn the angle of `atan` from 0 to
  // 180.
  neg: value => 0 - value,
  sqrt: Math.sqrt,
  ceiling: Math.ceil,
  floor: Math.floor,
  round: Math.round,
  truncate: Math.trunc,
  cvi: Math.trunc,
  cvr: value => value,
  ln: Math.log,
  log: Math.log10,
  sin: angle => Math.sin(radians(angle)),
  cos: angle => Math.cos(radians(angle)),
};

const OF_TWO: Readonly<Record<string, (a: number, b: number) => Operand>> = {
  add: (a, b) => a + b,
  sub: (a, b) => a - b,
  mul: (a, b) => a * b,
  // A zero divisor gives 0, so no infinity or NaN arises here.
  div: (a, b) => (b === 0 ? 0 : a / b),
  idiv: (a, b) => (b === 0 ? 0 : Math.trunc(a / b)),
  mod: (a, b) => (b === 0 ? 0 : a % b),
  exp: (a, b) => a ** b,
  // Moves negative angles into the range from 0 up to 360: -1 and 0 give -90, then 270.
  atan: (a, b) => (degrees(Math.atan2(a, b)) + 360) % 360,
  bitshift: (a, b) => (b >= 0 ? a << b : a >> -b),
  gt: (a, b) => a > b,
  ge: (a, b) => a >= b,
  lt: (a, b) => a < b,
  le: (a, b) => a <= b,
};

/** For both numbers and booleans. */
const OF_ANY: Readonly<Record<string, (a: Operand, b: Operand) => Operand>> = {
  eq: (a, b) => a === b,
  ne: (a, b) => a !== b,
  // The lower operand decides between logic and bits: 6 and true give 6 & 1, which is 0.
  and: (a, b) => (typeof a === 'boolean' ? a && !!b : a & Number(b)),
  or: (a, b) => (typeof a === 'boolean' ? a || !!b : a | Number(b)),
  xor: (a, b) => (typeof a === 'boolean' ? a !== !!b : a ^ Number(b)),
};

function apply(name: string, stack: Operand[]): void {
  // A missing operand becomes NaN instead of throwing.
  const pop = (): Operand => stack.pop() ?? Number.NaN;
  const number = () => Number(pop());
  // Own keys only, since a word such as `constructor` would otherwise find an inherited member.
  if (Object.hasOwn(OF_ONE, name)) stack.push(OF_ONE[name](number()));
  else if (Object.hasOwn(OF_TWO, name)) {
    // The top is the second operand, so it must be popped first: 7 2 `sub` gives 5.
    const b = number();
    stack.push(OF_TWO[name](number(), b));
  } else if (Object.hasOwn(OF_ANY, name)) {
    const b = pop();
    stack.push(OF_ANY[name](pop(), b));
  } else if (name === 'true' || name === 'false') stack.push(name === 'true');
  else if (name === 'not') {
    const value = pop();
    stack.push(typeof value === 'boolean' ? !value : ~value);
  } else if (name === 'pop') stack.pop();
  else if (name === 'dup') stack.push(stack.at(-1) ?? Number.NaN);
  else if (name === 'exch') {
    const [b, a] = [pop(), pop()];
    stack.push(b, a);
  } else if (name === 'index') stack.push(stack.at(-1 - Math.max(0, number())) ?? Number.NaN);
  else if (name === 'copy') {
    const count = Math.floor(number());
    // Without the check, a count of 0 would copy the whole stack, as `slice(-0)` starts at the
    // beginning.
    if (count > 0) stack.push(...stack.slice(-count));
  } else if (name === 'roll') roll(stack, number(), number());
}

/** Rotates the top `count` operands by `by` positions, toward the top. */
function roll(stack: Operand[], by: number, count: number): void {
  const group = count > 0 ? stack.splice(-Math.floor(count)) : [];
  if (!group.length) return;
  // Brings negative and large shifts into the group's range. For 1 2 3 and -1, the shift is 2,
  // which leaves 2 3 1.
  const shift = ((Math.trunc(by) % group.length) + group.length) % group.length;
  stack.push(...group.slice(group.length - shift), ...group.slice(0, group.length - shift));
}
