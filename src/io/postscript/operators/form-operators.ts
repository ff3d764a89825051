/*
 * Runs the paint procedure of a form between gsave and grestore, with the form's matrix applied.
 */
import type { Work } from '../../pdf/read/operators';
import type { PostScriptInterpreter } from '../interpreter';
import { PsDict, PsError, type PsObject, type PsOperators } from '../objects';
import { STATE_OPERATORS } from './state-operators';

/** Draws a form, which is artwork that a program uses several times. */
function* drawForm(ps: PostScriptInterpreter): Work {
  const form = ps.pop();
  if (!(form instanceof PsDict)) throw new PsError('typecheck', 'execform');
  const entry = (key: string): PsObject => form.get(key) ?? null;
  STATE_OPERATORS.gsave(ps);
  ps.gs.path.take();
  ps.push(entry('Matrix'));
  STATE_OPERATORS.concat(ps);
  // The procedure expects its form as an operand.
  ps.push(form);
  // The procedure has to finish before the state is restored, hence the delegation.
  yield* ps.call(entry('PaintProc'));
  STATE_OPERATORS.grestore(ps);
}

export const FORM_OPERATORS: PsOperators = { execform: drawForm };
