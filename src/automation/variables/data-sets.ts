import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import { showValues } from './apply-data-set';
import { dataSetsNow, filledBy, isFilled } from './corrections';
import { shownDecimal, shownPicture, shownValue, stillShows } from './shown-values';
import type { Binding, DataSet, Variable } from './variable-types';
import { allBindings, bindOnly, docDataSets, docVariables, nextDataSetNumber } from './variables';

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
    bindOnly(doc, node, Object.fromEntries(Object.entries(node.bindings!).filter(isKept)));
  }
}

/**
 * The values of a data set with what the artwork shows now. A variable that fills nothing shows nothing, and a picture that
 * couldn't be had isn't the one in its place: both keep their value. So does what the data set has filled, since its
 * corrections are among the values already, whichever object they were made in.
 */
function shownNow(
  doc: DocumentView,
  { id, values, pictures = {} }: Pick<DataSet, 'id' | 'values' | 'pictures'>,
): Pick<DataSet, 'values' | 'pictures' | 'decimal'> {
  const bindings = allBindings(doc);
  const unfilled = (id === doc.root.dataSet && doc.root.unfilled) || {};
  const shown = docVariables(doc).flatMap((variable): [Variable, Binding][] => {
    const binding = bindings.get(variable.id)?.[0];
    const isKnown = id === doc.root.dataSet && Object.hasOwn(values, variable.id);
    if (!binding || (isKnown && isFilled(doc, variable, binding))) return [];
    const { node } = binding;
    const isUnfilled =
      variable.type === 'image' && node.type === 'image' && stillShows(node, unfilled[variable.id]);
    // Nobody has hidden it but the program, for want of a picture.
    const isBlank = variable.type === 'visibility' && doc.root.blanks?.includes(node.id);
    return isUnfilled || isBlank ? [] : [[variable, binding]];
  });
  const kept = new Map(Object.entries(pictures));
  for (const [variable, { node }] of shown) {
    if (variable.type !== 'image' || node.type !== 'image') continue;
    const picture = shownPicture(node);
    // No file has it, or none as it is here.
    if (!picture.path) kept.set(variable.id, picture);
    else if (kept.get(variable.id)?.asset !== picture.asset) kept.delete(variable.id);
  }
  return {
    ...shownDecimal([...bindings.values()].flat()),
    pictures: kept.size ? Object.fromEntries(kept) : undefined,
    values: {
      ...values,
      ...Object.fromEntries(shown.map(([variable, binding]) => [variable.id, shownValue(variable, binding)])),
    },
  };
}

/** Keeps what the artwork shows now as a data set, which becomes the current one. */
export function captureDataSet(doc: Document, name?: string): DataSet {
  const dataSets = docDataSets(doc);
  const current = dataSetsNow(doc).find(({ id }) => id === doc.root.dataSet);
  const set = {
    ...{ id: newId('ds'), name: name || `Data Set ${nextDataSetNumber(doc)}` },
    ...shownNow(doc, current ?? { id: '', values: {} }),
  };
  doc.updateRoot({ dataSets: [...dataSets, set], dataSet: set.id });
  showAll(doc, set);
  return set;
}

/** Has a data set keep what the artwork shows now. */
export function updateDataSet(doc: Document, id: string): void {
  const now = dataSetsNow(doc);
  const dataSets = docDataSets(doc).map((set, i) =>
    set.id === id ? { ...set, ...shownNow(doc, now[i]) } : set,
  );
  const current = dataSets.find(set => set.id === doc.root.dataSet);
  doc.updateRoot({ dataSets });
  if (current?.id === id) showAll(doc, current);
}

/** Where one of several copies was corrected, the others would seem to take that back later: they show it from now on, too. */
function showAll(doc: Document, set: DataSet): void {
  showValues(doc, set);
  for (const id of doc.root.blanks ?? []) if (doc.get(id)?.hidden === false) doc.update(id, { hidden: true });
  doc.updateRoot(filledBy(allBindings(doc), set));
}
