import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import type { ImageNode } from '../../core/document/node';
import { isGraph } from '../../live/graph/graph-record';
import { linkedPath } from '../../pictures/links/linked-file';
import { tableToTsv } from './data-tables';
import type { Binding, DataSet, ShownPicture, Variable, VariableValue } from './variable-types';
import { allBindings, docVariables } from './variables';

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

export const shownPicture = ({ link, asset }: ImageNode): ShownPicture => ({ asset, path: linkedPath(link) });

/** Whether an image shows the same as before. */
function stillShows(image: ImageNode, before: ShownPicture | undefined): boolean {
  const now = shownPicture(image);
  return !!before && (now.path && before.path ? now.path === before.path : now.asset === before.asset);
}

/**
 * The values of a data set with what the artwork shows now. A variable that fills nothing shows nothing, and a picture that
 * couldn't be had isn't the one in its place: both keep their value.
 */
function valuesNow(doc: DocumentView, { id, values }: Pick<DataSet, 'id' | 'values'>): DataSet['values'] {
  const bindings = allBindings(doc);
  const unfilled = (id === doc.root.dataSet && doc.root.unfilled) || {};
  const shown = docVariables(doc).flatMap((variable): [string, VariableValue][] => {
    const binding = bindings.get(variable.id)?.[0];
    if (!binding) return [];
    const { node } = binding;
    const isUnfilled =
      variable.type === 'image' && node.type === 'image' && stillShows(node, unfilled[variable.id]);
    return isUnfilled ? [] : [[variable.id, shownValue(variable, binding)]];
  });
  return { ...values, ...Object.fromEntries(shown) };
}

/** Keeps what the artwork shows now as a data set, which becomes the current one. */
export function captureDataSet(doc: Document, name?: string): DataSet {
  const dataSets = docDataSets(doc);
  const current = dataSets.find(({ id }) => id === doc.root.dataSet);
  const values = valuesNow(doc, current ?? { id: '', values: {} });
  const set = { id: newId('ds'), name: name || `Data Set ${dataSets.length + 1}`, values };
  doc.updateRoot({ dataSets: [...dataSets, set], dataSet: set.id });
  return set;
}

/** Has a data set keep what the artwork shows now. */
export function updateDataSet(doc: Document, id: string): void {
  const dataSets = docDataSets(doc).map(set =>
    set.id === id ? { ...set, values: valuesNow(doc, set) } : set,
  );
  doc.updateRoot({ dataSets });
}
