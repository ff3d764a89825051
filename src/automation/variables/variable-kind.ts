import { defineKind } from '../../core/document/definitions';
import type { Variable } from './variable-types';
import { addVariable, docVariables } from './variables';

declare module '../../core/document/definitions' {
  interface Needs {
    variables?: readonly Variable[];
  }
}

/** Copied objects take their variables along, so that they can be filled in another document. */
export const VARIABLE_KIND = defineKind<Variable>({
  key: 'variables',
  list: docVariables,
  add: (doc, { type, name }) => addVariable(doc, type, name).id,
});
