import type { Document } from '../../core/document/document';
import { type DocumentView, walkArtwork } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import { isGraph } from '../../live/graph/graph-record';
import { storyHead } from '../../type/stories/story-frames';
import type { Binding, Bindings, DataSet, Variable, VariableType } from './variable-types';

export const docVariables = ({ root }: DocumentView): readonly Variable[] => root.variables ?? [];

export const docDataSets = ({ root }: DocumentView): readonly DataSet[] => root.dataSets ?? [];

const listed = new WeakMap<DocumentView, { version: number; bindings: Map<string, Binding[]> }>();

/**
 * Returns the bindings of each variable, by its id, in painting order. Objects that can't show its values any
 * more aren't included, such as text that was converted to outlines.
 */
export function allBindings(doc: DocumentView): ReadonlyMap<string, readonly Binding[]> {
  const version = doc.nodesVersion;
  const known = listed.get(doc);
  if (known && known.version === version) return known.bindings;
  const found = new Map<string, Binding[]>();
  walkArtwork(doc, node => {
    for (const [slot, id] of Object.entries(node.bindings ?? {})) {
      const binding = { node, slot: slot as VariableType };
      if (!canShow(binding)) continue;
      const known = found.get(id);
      if (known) known.push(binding);
      else found.set(id, [binding]);
    }
  });
  if (version !== undefined) listed.set(doc, { version, bindings: found });
  return found;
}

const canShow = ({ node, slot }: Binding): boolean =>
  slot === 'visibility' || (slot === 'graph' ? isGraph(node) : node.type === slot);

export const variableBindings = (doc: DocumentView, id: string): readonly Binding[] =>
  allBindings(doc).get(id) ?? [];

/** Makes a valid variable name: letters and digits of any script, `_` and `-`. It never needs quotes. */
export function sanitizeVariableName(text: string | null | undefined): string {
  const name = (text ?? '')
    .normalize()
    .trim()
    .replace(/\s+/gu, '_')
    .replace(/[^\p{L}\p{M}\p{N}_-]/gu, '');
  const sound = /^(?:$|[\p{N}-])/u.test(name) ? `v_${name}` : name;
  return [...sound].slice(0, 64).join('');
}

/** Returns the first unused name of the form "<base><number>". */
export function nextVariableName(doc: DocumentView, base = 'Variable'): string {
  const taken = new Set(docVariables(doc).map(({ name }) => name));
  let number = 1;
  while (taken.has(base + number)) number++;
  return base + number;
}

/**
 * The number in the name of the next data set. Skips numbers that are in use, since files are named by it.
 */
export function nextDataSetNumber(doc: DocumentView): number {
  const dataSets = docDataSets(doc);
  const numbers = dataSets.map(({ name }) => Number(/^Data Set (\d+)$/.exec(name)?.[1] ?? 0));
  return 1 + numbers.reduce((most, number) => Math.max(most, number), dataSets.length);
}

const NAME_BASES: Readonly<Record<VariableType, string>> = {
  text: 'Variable',
  visibility: 'Visibility',
  image: 'Image',
  graph: 'Graph',
};

/** The functions below change documents. Call them inside a transaction. */

export function addVariable(doc: Document, type: VariableType, wanted?: string | null): Variable {
  const variables = docVariables(doc);
  const name = sanitizeVariableName(wanted || nextVariableName(doc, NAME_BASES[type]));
  const isTaken = variables.some(variable => variable.name === name);
  const variable = { id: newId('var'), name: isTaken ? nextVariableName(doc, name) : name, type };
  doc.updateRoot({ variables: [...variables, variable] });
  return variable;
}

/**
 * Returns variables with the given names, creating those that the document lacks. Adds all at once, since
 * imported files may contain thousands.
 */
export function variablesNamed(
  doc: Document,
  wanted: readonly Pick<Variable, 'name' | 'type'>[],
): Variable[] {
  const variables = docVariables(doc);
  const known = new Map([...variables].reverse().map(variable => [variable.name, variable]));
  const added: Variable[] = [];
  const found = wanted.map(({ name, type }) => {
    const variable = known.get(name) ?? { id: newId('var'), name, type };
    if (!known.has(name)) added.push(variable);
    known.set(name, variable);
    return variable;
  });
  if (added.length) doc.updateRoot({ variables: [...variables, ...added] });
  return found;
}

/** Binds a slot of an object to a variable, or unbinds it. Linked text frames are bound by the first one. */
export function setVariableBinding(
  doc: Document,
  nodeId: string,
  slot: VariableType,
  variable: string | null,
): void {
  const chosen = doc.get(nodeId);
  const node = slot === 'text' && chosen?.type === 'text' ? storyHead(doc, chosen) : chosen;
  if (!node) return;
  const { [slot]: _, ...others } = node.bindings ?? {};
  bindOnly(doc, node, variable ? { ...others, [slot]: variable } : others);
}

/**
 * Replaces all bindings of an object. A text that is no longer bound loses its stored looks, so that its
 * current content becomes the design.
 */
export function bindOnly(doc: Document, node: Node, bindings: Bindings): void {
  const isDesign = node.type === 'text' && node.looks && !bindings.text;
  doc.update(node.id, {
    bindings: Object.keys(bindings).length ? bindings : undefined,
    ...(isDesign && { looks: undefined }),
  });
}
