import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import { isGraph } from '../../live/graph/graph-record';
import { linkedPath } from '../../pictures/links/linked-file';
import { tableToTsv } from './data-tables';
import type { Binding, DataSet, Variable, VariableValue } from './variable-types';
import { allBindings, docVariables, variableBindings } from './variables';

export const docDataSets = ({ root }: DocumentView): readonly DataSet[] => root.dataSets ?? [];

/** Takes variables away; what they filled stays as it is. */
export function deleteVariables(doc: Document, ids: readonly string[]): void {
  const isKept = ([, id]: [string, unknown]) => !ids.includes(id as string);
  doc.updateRoot({
    variables: docVariables(doc).filter(({ id }) => !ids.includes(id)),
    dataSets: docDataSets(doc).map(set => ({
      ...set,
      values: Object.fromEntries(Object.entries(set.values).filter(([id]) => !ids.includes(id))),
    })),
  });
  const bindings = allBindings(doc);
  for (const { node } of new Set(ids.flatMap(id => bindings.get(id) ?? []))) {
    const kept = Object.entries(node.bindings!).filter(isKept);
    doc.update(node.id, { bindings: kept.length ? Object.fromEntries(kept) : undefined });
  }
}

/** What the first object that a variable fills shows now. */
function shownValue({ type }: Variable, binding: Binding | undefined): VariableValue {
  const node = binding?.node;
  if (type === 'visibility') return !node?.hidden;
  if (type === 'text') return node?.type === 'text' ? node.text : '';
  if (type === 'image') return node?.type === 'image' ? linkedPath(node.link) : '';
  return isGraph(node) ? tableToTsv(node.live.data) : '';
}

export const currentVariableValue = (doc: DocumentView, variable: Variable): VariableValue =>
  shownValue(variable, variableBindings(doc, variable.id)[0]);

function currentValues(doc: DocumentView): DataSet['values'] {
  const bindings = allBindings(doc);
  return Object.fromEntries(
    docVariables(doc).map(variable => [variable.id, shownValue(variable, bindings.get(variable.id)?.[0])]),
  );
}

/** Keeps what the variables show now as a data set, which becomes the current one. */
export function captureDataSet(doc: Document, name?: string): DataSet {
  const dataSets = docDataSets(doc);
  const values = currentValues(doc);
  const set = { id: newId('ds'), name: name || `Data Set ${dataSets.length + 1}`, values };
  doc.updateRoot({ dataSets: [...dataSets, set], dataSet: set.id });
  return set;
}

/** Has a data set keep what the variables show now. */
export function updateDataSet(doc: Document, id: string): void {
  const values = currentValues(doc);
  doc.updateRoot({ dataSets: docDataSets(doc).map(set => (set.id === id ? { ...set, values } : set)) });
}
