import { defineKind } from '../../core/document/definitions';
import type { Variable } from './variable-types';
import { addVariable, docVariables } from './variables';

declare module '../../core/document/definitions' {
  interface Needs {
    variables?: readonly Variable[];
  }
}

/** Objects bring their variables along: a tag in another document can be filled there. */
export const VARIABLE_KIND = defineKind<Variable>({
  key: 'variables',
  list: docVariables,
  add: (doc, { type, name }) => addVariable(doc, type, name).id,
});
