import type { Work } from '../../pdf/read/operators';
import type { PostScriptInterpreter } from '../interpreter';
import { type PsAction, PsDict, PsError, type PsObject, type PsOperators, withExecFlag } from '../objects';
import { PAINT_OPERATORS } from './paint-operators';
import { STATE_OPERATORS } from './state-operators';

function* apart(ps: PostScriptInterpreter, work: () => Work): Work {
  STATE_OPERATORS.gsave(ps);
  ps.gs.path.take();
  yield* work();
  STATE_OPERATORS.grestore(ps);
}

/** Creates an operator that paints a path object, which contains numbers and the operators that draw it. */
const paintPath =
  (paint: PsAction): PsAction =>
  ps => {
    const path = withExecFlag(ps.pop(), true);
    return apart(ps, function* () {
      yield* ps.call(path);
      const work = paint(ps);
      if (work) yield* work;
    });
  };

/** Draws a form, which is artwork that a program uses several times. */
function drawForm(ps: PostScriptInterpreter): Work {
  const form = ps.pop();
  if (!(form instanceof PsDict)) throw new PsError('typecheck', 'execform');
  const entry = (key: string): PsObject => form.get(key) ?? null;
  return apart(ps, function* () {
    ps.push(entry('Matrix'));
    STATE_OPERATORS.concat(ps);
    ps.push(form);
    yield* ps.call(entry('PaintProc'));
  });
}

export const FORM_OPERATORS: PsOperators = {
  execform: drawForm,
  uappend: ps => ps.call(withExecFlag(ps.pop(), true)),
  ufill: paintPath(PAINT_OPERATORS.fill),
  ueofill: paintPath(PAINT_OPERATORS.eofill),
  ustroke: paintPath(PAINT_OPERATORS.stroke),
  ucache() {},
};
