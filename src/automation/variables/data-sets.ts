import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import type { ImageNode } from '../../core/document/node';
import { isGraph } from '../../live/graph/graph-record';
import { linkedPath } from '../../pictures/links/linked-file';
import { bareText, parseTsv, parseVisibilityValue, tableToTsv } from './data-tables';
import type {
  Binding,
  Bindings,
  DataSet,
  ShownPicture,
  Variable,
  VariableType,
  VariableValue,
} from './variable-types';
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

/** The objects that a data set fills once they show its values. */
export function filledBindings(
  bindings: ReadonlyMap<string, readonly Binding[]>,
  { values }: Pick<DataSet, 'values'>,
): Record<string, Bindings> {
  const filled = new Map<string, Bindings>();
  for (const [variable, bound] of bindings)
    if (Object.hasOwn(values, variable))
      for (const { node, slot } of bound) filled.set(node.id, { ...filled.get(node.id), [slot]: variable });
  return Object.fromEntries(filled);
}

/** Whether an object shows what a variable has filled it with. Bound or pasted since then, it has never done so. */
function isFilled({ root }: DocumentView, { id }: Variable, { node, slot }: Binding): boolean {
  if (slot === 'image' && node.type === 'image' && stillShows(node, root.unfilled?.[id])) return false;
  return !root.filled || (Object.hasOwn(root.filled, node.id) && root.filled[node.id][slot] === id);
}

/** Whether an object that shows `now` was filled with this value. */
function isSame(type: VariableType, value: VariableValue, now: VariableValue): boolean {
  if (type === 'visibility') return parseVisibilityValue(value) === now;
  if (type === 'image') return bareText(value) === now;
  return (type === 'graph' ? tableToTsv(parseTsv(String(value))) : String(value)) === now;
}

/**
 * The data sets as they are meant: what was changed by hand belongs to the one that is shown. A picture without a file has
 * no name to be kept by; `forNow` it is left in its place, and later the file that was there before comes back.
 */
export function dataSetsNow(doc: DocumentView, { forNow = false } = {}): readonly DataSet[] {
  const dataSets = docDataSets(doc);
  const current = dataSets.find(({ id }) => id === doc.root.dataSet);
  if (!current) return dataSets;
  const { values } = current;
  const bindings = allBindings(doc);
  const edited = docVariables(doc).flatMap((variable): [string, VariableValue][] => {
    const { id, type } = variable;
    if (!Object.hasOwn(values, id)) return [];
    const value = (bindings.get(id) ?? [])
      .filter(each => each.slot === type && isFilled(doc, variable, each))
      .map(each => shownValue(variable, each))
      .find(now => !isSame(type, values[id], now));
    return value === undefined || (type === 'image' && !value && !forNow) ? [] : [[id, value]];
  });
  if (!edited.length) return dataSets;
  const now = { ...current, ...shownDecimal(doc), values: { ...values, ...Object.fromEntries(edited) } };
  return dataSets.map(set => (set === current ? now : set));
}

/** What the numbers of the graphs mean where they leave it in doubt. */
function shownDecimal(doc: DocumentView): Pick<DataSet, 'decimal'> {
  const graphs = [...allBindings(doc).values()].flat().map(({ node }) => node);
  const decimal = graphs.find(isGraph)?.live.decimal;
  return decimal ? { decimal } : {};
}

/** Keeps what the artwork shows now as a data set, which becomes the current one. */
export function captureDataSet(doc: Document, name?: string): DataSet {
  const dataSets = docDataSets(doc);
  const current = dataSets.find(({ id }) => id === doc.root.dataSet);
  const values = valuesNow(doc, current ?? { id: '', values: {} });
  const set = {
    ...{ id: newId('ds'), name: name || `Data Set ${dataSets.length + 1}`, values },
    ...shownDecimal(doc),
  };
  doc.updateRoot({
    dataSets: [...dataSets, set],
    dataSet: set.id,
    filled: filledBindings(allBindings(doc), set),
  });
  return set;
}

/** Has a data set keep what the artwork shows now. */
export function updateDataSet(doc: Document, id: string): void {
  const dataSets = docDataSets(doc).map(set =>
    set.id === id ? { ...set, ...shownDecimal(doc), values: valuesNow(doc, set) } : set,
  );
  const current = dataSets.find(set => set.id === doc.root.dataSet);
  doc.updateRoot({
    dataSets,
    ...(current?.id === id && { filled: filledBindings(allBindings(doc), current) }),
  });
}
