import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { ImageNode } from '../../core/document/node';
import { bareText, parseTsv, parseVisibilityValue, tableToTsv } from './data-tables';
import { currentVariableValue, shownDecimal, shownPicture, stillShows } from './shown-values';
import type { Binding, DataSet, Filled, Variable, VariableType, VariableValue } from './variable-types';
import { allBindings, docDataSets, docVariables } from './variables';

/** Returns the record of what a data set has just filled in. The document still has the previous record. */
export function filledBy(doc: DocumentView, set: DataSet): Record<string, Filled> {
  const filled = new Map<string, Filled>();
  for (const [variable, bound] of allBindings(doc)) {
    if (!Object.hasOwn(set.values, variable)) continue;
    for (const { node, slot } of bound) {
      const image = slot === 'image' && node.type === 'image' && filledImage(doc, set, variable, node);
      filled.set(node.id, { ...filled.get(node.id), [slot]: variable, ...image });
    }
  }
  return Object.fromEntries(filled);
}

/** Records what an image shows, and why, if that isn't the data set's own picture. */
function filledImage(
  { root }: DocumentView,
  { id, values, pictures }: DataSet,
  variable: string,
  image: ImageNode,
): Filled {
  const picture = shownPicture(image);
  const { asset, path } = picture;
  const own = pictures?.[variable]?.path ?? (bareText(values[variable]) || null);
  const last = root.filled?.[image.id];
  // Capturing and updating load no pictures. Another image of the variable may still show the previous one.
  const isWaiting = root.dataSet === id && last?.picture && !last.instead;
  if (path === own || isWaiting) return { picture };
  const isFromAnother =
    (last?.instead !== 'design' && stillShows(image, last?.picture)) ||
    root.dataSets?.some(
      set => set.pictures?.[variable]?.asset === asset || (path && bareText(set.values[variable]) === path),
    );
  if (!isFromAnother) return { picture, instead: 'design' };
  // Images hidden by the user or the table must not reappear with the next picture.
  return image.hidden ? { picture } : { picture, instead: 'nothing' };
}

/**
 * Shows images that were hidden for lack of a picture again, once they get one by hand or are unbound, or no
 * data set is active any more.
 */
export function showFormerBlanks(doc: Document): void {
  const { filled = {}, dataSet } = doc.root;
  const former = Object.entries(filled).flatMap(([id, { instead, ...others }]) => {
    const image = doc.get(id);
    if (instead !== 'nothing' || image?.type !== 'image') return [];
    const isBlank = dataSet && image.bindings?.image && stillShows(image, others.picture);
    return isBlank ? [] : [[id, others] as const];
  });
  if (!former.length) return;
  for (const [id] of former) doc.update(id, { hidden: false });
  doc.updateRoot({ filled: { ...filled, ...Object.fromEntries(former) } });
}

/** Whether the current data set has filled a slot. False if the object was bound or pasted later. */
export const isFilled = ({ root }: DocumentView, { id }: Variable, { node, slot }: Binding): boolean =>
  root.filled?.[node.id]?.[slot] === id;

/** Whether an object shows or hides something for lack of a picture, which is no change by hand. */
function isInstead({ root }: DocumentView, { node, slot }: Binding): boolean {
  const { instead, picture } = root.filled![node.id];
  if (slot === 'visibility') return instead === 'nothing';
  return !!instead && node.type === 'image' && stillShows(node, picture);
}

/** Whether an object that shows `now` has this value. */
function isSame(type: VariableType, value: VariableValue, now: VariableValue): boolean {
  if (type === 'visibility') return parseVisibilityValue(value) === now;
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
      each => each.slot === variable.type && isFilled(doc, variable, each) && !isInstead(doc, each),
    );
    now =
      variable.type === 'image' ? withPicture(doc, now, variable, filled) : withValue(now, variable, filled);
  }
  return now === current ? dataSets : dataSets.map(set => (set === current ? now : set));
}

function withValue(set: DataSet, variable: Variable, filled: readonly Binding[]): DataSet {
  const { id, type } = variable;
  const was = set.values[id];
  const edited = filled.filter(each => !isSame(type, was, currentVariableValue(variable, each)));
  if (!edited.length) return set;
  const decimal = type === 'graph' ? shownDecimal(edited) : {};
  return { ...set, ...decimal, values: { ...set.values, [id]: currentVariableValue(variable, edited[0]) } };
}

/** Saves a changed picture in a data set: as a path if another file was linked, else the picture itself. */
function withPicture(
  { root }: DocumentView,
  set: DataSet,
  { id }: Variable,
  filled: readonly Binding[],
): DataSet {
  for (const { node } of filled) {
    const before = root.filled![node.id].picture;
    if (node.type !== 'image' || !before) continue;
    const now = shownPicture(node);
    if (now.asset === before.asset && now.path === before.path) continue;
    const { [id]: _, ...pictures } = set.pictures ?? {};
    const isFile = now.path && (now.path !== before.path || now.modified !== before.modified);
    return isFile
      ? { ...set, pictures, values: { ...set.values, [id]: now.path } }
      : { ...set, pictures: { ...pictures, [id]: now } };
  }
  return set;
}
