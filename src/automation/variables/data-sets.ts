import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import { fillObjects } from './apply-data-set';
import { dataSetsNow, isFilled } from './corrections';
import { currentVariableValue, shownDecimal, shownPicture } from './shown-values';
import type { Binding, DataSet, Variable } from './variable-types';
import { allBindings, bindOnly, docDataSets, docVariables, nextDataSetNumber } from './variables';

/** Deletes variables. The objects that they filled don't change. */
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
    bindOnly(doc, node, Object.fromEntries(Object.entries(node.bindings!).filter(isKept)));
  }
}

/**
 * Returns a data set's values, updated from the artwork. Unbound variables keep their values. So do those that
 * the data set has filled in, since changes made by hand are already among the values.
 */
function shownNow(
  doc: DocumentView,
  { id, values, pictures = {} }: Pick<DataSet, 'id' | 'values' | 'pictures'>,
): Pick<DataSet, 'values' | 'pictures' | 'decimal'> {
  const bindings = allBindings(doc);
  const shown = docVariables(doc).flatMap((variable): [Variable, Binding][] => {
    const binding = bindings.get(variable.id)?.[0];
    const isKnown = id === doc.root.dataSet && binding && isFilled(doc, variable, binding);
    return binding && !isKnown ? [[variable, binding]] : [];
  });
  const kept = new Map(Object.entries(pictures));
  for (const [variable, { node }] of shown) {
    if (variable.type !== 'image' || node.type !== 'image') continue;
    const picture = shownPicture(node);
    // Embedded or edited pictures are stored in the data set.
    if (!picture.path) kept.set(variable.id, picture);
    else if (kept.get(variable.id)?.asset !== picture.asset) kept.delete(variable.id);
  }
  return {
    ...shownDecimal([...bindings.values()].flat()),
    pictures: kept.size ? Object.fromEntries(kept) : undefined,
    values: {
      ...values,
      ...Object.fromEntries(
        shown.map(([variable, binding]) => [variable.id, currentVariableValue(variable, binding)]),
      ),
    },
  };
}

/** Saves the current state of the artwork as a new data set and makes it the current one. */
export function captureDataSet(doc: Document): DataSet {
  const dataSets = docDataSets(doc);
  const current = dataSetsNow(doc).find(({ id }) => id === doc.root.dataSet);
  const set = {
    id: newId('ds'),
    name: `Data Set ${nextDataSetNumber(doc)}`,
    ...shownNow(doc, current ?? { id: '', values: {} }),
  };
  doc.updateRoot({ dataSets: [...dataSets, set], dataSet: set.id });
  fillObjects(doc, set);
  return set;
}

/** Updates a data set from the artwork. */
export function updateDataSet(doc: Document, id: string): void {
  const now = dataSetsNow(doc);
  const dataSets = docDataSets(doc).map((set, i) =>
    set.id === id ? { ...set, ...shownNow(doc, now[i]) } : set,
  );
  const current = dataSets.find(set => set.id === doc.root.dataSet);
  doc.updateRoot({ dataSets });
  // Otherwise, other objects with the same variable would later seem to undo the change.
  if (current?.id === id) fillObjects(doc, current);
}
