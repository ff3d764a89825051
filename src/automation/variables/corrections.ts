import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { NodeStates } from '../../core/document/history';
import type { RootRecord } from '../../core/document/node';
import { bareText, parseTsv, parseVisibilityValue, tableToTsv } from './data-tables';
import { pictureKept, shownDecimal, shownPicture, shownValue, stillShows } from './shown-values';
import type {
  Binding,
  Bindings,
  DataSet,
  ShownPicture,
  Variable,
  VariableType,
  VariableValue,
} from './variable-types';
import { allBindings, docDataSets, docVariables } from './variables';

/**
 * Returns the record of the objects that a data set has filled, with which later changes by hand are
 * recognized.
 */
export function filledBy(
  bindings: ReadonlyMap<string, readonly Binding[]>,
  { values }: DataSet,
): Pick<RootRecord, 'filled' | 'filledPictures'> {
  const filled = new Map<string, Bindings>();
  const pictures = new Map<string, ShownPicture>();
  for (const [variable, bound] of bindings) {
    if (!Object.hasOwn(values, variable)) continue;
    for (const { node, slot } of bound) {
      if (slot === 'image' && node.type === 'image') {
        if (!pictures.has(variable)) pictures.set(variable, shownPicture(node));
        // An image that shows another picture was never filled with this one.
        else if (!stillShows(node, pictures.get(variable))) continue;
      }
      filled.set(node.id, { ...filled.get(node.id), [slot]: variable });
    }
  }
  return {
    filled: Object.fromEntries(filled),
    filledPictures: pictures.size ? Object.fromEntries(pictures) : undefined,
  };
}

/**
 * Shows images that were hidden for lack of a picture again, once they get one by hand or are unbound. Shows
 * all of them when no data set is active any more.
 */
export function showFormerBlanks(doc: Document, before: NodeStates): void {
  const { blanks = [], dataSet } = doc.root;
  const isLeft = !dataSet && !!(before.get('root') as RootRecord | undefined)?.dataSet;
  const isFormer = (id: string) => {
    const [old, now] = [before.get(id), doc.get(id)];
    if (old?.type !== 'image' || now?.type !== 'image') return false;
    return !now.bindings?.image || !stillShows(now, shownPicture(old));
  };
  const former = blanks.filter(isFormer);
  for (const id of isLeft ? blanks : former) if (doc.get(id)?.hidden) doc.update(id, { hidden: false });
  // The others still show another data set's picture, which the next table must not show either.
  if (former.length) doc.updateRoot({ blanks: blanks.filter(id => !former.includes(id)) });
}

/** Whether an object shows a value that the data set has filled in. False if it was bound or pasted later. */
export function isFilled({ root }: DocumentView, { id }: Variable, { node, slot }: Binding): boolean {
  if (slot === 'image' && node.type === 'image' && stillShows(node, pictureKept(root, id))) return false;
  if (slot === 'visibility' && root.blanks?.includes(node.id)) return false;
  return !!root.filled && Object.hasOwn(root.filled, node.id) && root.filled[node.id][slot] === id;
}

/** Whether an object that shows `now` has this value. */
function isSame(type: VariableType, value: VariableValue, now: VariableValue): boolean {
  if (type === 'visibility') return parseVisibilityValue(value) === now;
  if (type === 'image') return bareText(value) === now;
  return (type === 'graph' ? tableToTsv(parseTsv(String(value))) : String(value)) === now;
}

/** Returns the data sets, with changes made by hand saved in the current one. */
export function dataSetsNow(doc: DocumentView): readonly DataSet[] {
  const dataSets = docDataSets(doc);
  const current = dataSets.find(({ id }) => id === doc.root.dataSet);
  if (!current) return dataSets;
  const bindings = allBindings(doc);
  let now = current;
  for (const variable of docVariables(doc)) {
    if (!Object.hasOwn(current.values, variable.id)) continue;
    const filled = (bindings.get(variable.id) ?? []).filter(
      each => each.slot === variable.type && isFilled(doc, variable, each),
    );
    now =
      variable.type === 'image' ? withPicture(doc, now, variable, filled) : withValue(now, variable, filled);
  }
  return now === current ? dataSets : dataSets.map(set => (set === current ? now : set));
}

function withValue(set: DataSet, variable: Variable, filled: readonly Binding[]): DataSet {
  const { id, type } = variable;
  const was = set.values[id];
  const edited = filled.filter(each => !isSame(type, was, shownValue(variable, each)));
  if (!edited.length) return set;
  const decimal = type === 'graph' ? shownDecimal(edited) : {};
  return { ...set, ...decimal, values: { ...set.values, [id]: shownValue(variable, edited[0]) } };
}

/** Saves a changed picture in a data set: as a path if another file was linked, else the picture itself. */
function withPicture(
  { root }: DocumentView,
  set: DataSet,
  { id }: Variable,
  filled: readonly Binding[],
): DataSet {
  const before = root.filledPictures?.[id];
  const now = filled
    .flatMap(({ node }) => (node.type === 'image' ? shownPicture(node) : []))
    .find(({ asset, path }) => before && (asset !== before.asset || path !== before.path));
  if (!now) return set;
  const { [id]: _, ...pictures } = set.pictures ?? {};
  const isFile = now.path && (now.path !== before?.path || now.modified !== before.modified);
  return isFile
    ? { ...set, pictures, values: { ...set.values, [id]: now.path } }
    : { ...set, pictures: { ...pictures, [id]: now } };
}
