import type { Document } from '../../core/document/document';
import { type DocumentView, walkArtwork } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import { isGraph } from '../../live/graph/graph-record';
import { linkedPath } from '../../pictures/links/linked-file';
import { tableToTsv } from './data-tables';
import type { Binding, DataSet, Variable, VariableType, VariableValue } from './variable-types';

export const docVariables = ({ root }: DocumentView): readonly Variable[] => root.variables ?? [];
export const docDataSets = ({ root }: DocumentView): readonly DataSet[] => root.dataSets ?? [];

/** Which objects each variable fills, by its id, in the order in which they are painted. */
export function allBindings(doc: DocumentView): Map<string, Binding[]> {
  const found = new Map<string, Binding[]>();
  walkArtwork(doc, node => {
    for (const [slot, id] of Object.entries(node.bindings ?? {})) {
      const binding = { node, slot: slot as VariableType };
      const known = found.get(id);
      if (known) known.push(binding);
      else found.set(id, [binding]);
    }
  });
  return found;
}

export const variableBindings = (doc: DocumentView, id: string): Binding[] => allBindings(doc).get(id) ?? [];

/** The names in any script that tables have as headings, without what would need quotes anywhere. */
export function sanitizeVariableName(text: string | null | undefined): string {
  const name = (text ?? '')
    .normalize()
    .trim()
    .replace(/\s+/gu, '_')
    .replace(/[^\p{L}\p{M}\p{N}_-]/gu, '');
  const sound = /^(?:$|[\p{N}-])/u.test(name) ? `v_${name}` : name;
  return [...sound].slice(0, 64).join('');
}

/** The first "<base><number>" that no variable has. */
export function nextVariableName(doc: DocumentView, base = 'Variable'): string {
  const taken = new Set(docVariables(doc).map(({ name }) => name));
  let number = 1;
  while (taken.has(base + number)) number++;
  return base + number;
}

const NAME_BASES: Readonly<Record<VariableType, string>> = {
  text: 'Variable',
  visibility: 'Visibility',
  image: 'Image',
  graph: 'Graph',
};

/** What follows changes documents, inside a transaction that the caller has opened. */

export function addVariable(doc: Document, type: VariableType, wanted?: string | null): Variable {
  const variables = docVariables(doc);
  const name = sanitizeVariableName(wanted || nextVariableName(doc, NAME_BASES[type]));
  const isTaken = variables.some(variable => variable.name === name);
  const variable = { id: newId('var'), name: isTaken ? nextVariableName(doc, name) : name, type };
  doc.updateRoot({ variables: [...variables, variable] });
  return variable;
}

/** Has a variable fill a slot of an object, or nothing any more. */
export function setVariableBinding(
  doc: Document,
  nodeId: string,
  slot: VariableType,
  variable: string | null,
): void {
  const node = doc.get(nodeId);
  if (!node) return;
  const { [slot]: _, ...others } = node.bindings ?? {};
  const bindings = variable ? { ...others, [slot]: variable } : others;
  doc.update(nodeId, { bindings: Object.keys(bindings).length ? bindings : undefined });
}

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
