/*
 * Times the PostScript interpreter on its own with a tight loop of operators, and then the whole
 * EPS import with a generated file of 50,000 triangles. Both programs are built as strings and
 * turned into bytes within the measured time.
 */
import { it } from 'vitest';
import { runAtOnce } from '../src/base/time-slices';
import { textBytes } from '../src/engines/pdf/objects/lexer';
import { importEps } from '../src/io/postscript/import-eps';
import { PostScriptInterpreter } from '../src/io/postscript/interpreter';
import { bestTime, onThisMachine, report } from './measure';

const HEAD = '%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 2000 2000\n';
const PATHS = 50_000;

function run(program: string): void {
  const interpreter = new PostScriptInterpreter(textBytes(program));
  // Drives the interpreter to its end in one go, without giving time back in between.
  runAtOnce(interpreter.run());
}

/** Triangles drawn with short names from a prologue, as most programs write them. */
const triangles = `${HEAD}/m {moveto} bind def /l {lineto} bind def /f {closepath fill} bind def /c {setrgbcolor} bind def
${Array.from({ length: PATHS }, (_, i) => {
  const [x, y] = [(i * 37.13) % 2000, (i * 91.71) % 2000].map(value => value.toFixed(2));
  return `.${i % 10} 0 0 c ${x} ${y} m ${x} 9 l 3 ${y} l f`;
}).join('\n')}`;

it('PostScript', async () => {
  // The loop has no `exit`, so a run ends only when the interpreter itself stops it. Both branches
  // pop their result, which keeps the operand stack from growing: `x` = 1 takes the sine of 0.25,
  // `x` = 2 multiplies to 6.
  const program =
    '/x 0 def /step {x 1 add /x exch def x 2 mod 0 eq {x 3 mul pop} {x 4 div sin pop} ifelse} def {step} loop';
  report('PostScript', [
    {
      name: 'run 3,000,000 operators, against a second',
      ms: await bestTime(() => run(program), 3),
      baseline: onThisMachine(1000),
      bound: 1,
    },
    {
      name: 'open an EPS file with 50,000 paths, against a second',
      ms: await bestTime(() => importEps(textBytes(triangles)), 3),
      baseline: onThisMachine(1000),
      bound: 1,
    },
  ]);
});
