import { deepEqual } from '../../base/equal';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import {
  isInstance,
  type PartOverride,
  RECOLOR_KEYS,
  type SymbolDefinition,
  type SymbolInstance,
} from '../../core/document/symbol-records';
import type { Editor } from '../../core/editor/editor';
import { generateLive } from '../../core/live/generate-live';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';
import { MIXED } from '../../engines/paint/paint';
import { masterOf } from '../model/expand-instance';
import { overrideOf } from '../model/instance-look';
import { getSymbol } from '../model/symbol-store';

export interface ActiveParts {
  inst: SymbolInstance;
  def: SymbolDefinition;
  parts: string[];
}

/** Returns the selected parts of an instance, if only this instance is selected. */
export function activeSymbolParts(editor: Editor): ActiveParts | null {
  const { symbolParts, selection, doc } = editor;
  if (!symbolParts?.parts.size || selection.size !== 1 || !selection.has(symbolParts.instance)) return null;
  const inst = doc.get(symbolParts.instance);
  const def = isInstance(inst) ? getSymbol(doc, inst.symbol) : null;
  if (!isInstance(inst) || !def || def.symbolDef.kind === 'static') return null;
  const parts = [...symbolParts.parts].filter(id => doc.has(id));
  return parts.length ? { inst, def, parts } : null;
}

/**
 * Returns the paths, texts and images in the given parts. A path inside a compound path stands for the whole
 * compound path.
 */
function partLeaves(doc: DocumentView, ids: readonly string[]): Node[] {
  const leaves = new Set<Node>();
  const add = (node: Node | undefined): void => {
    if (node?.type === 'group') for (const id of node.children) add(doc.get(id));
    else if (node?.type === 'path') {
      const parent = doc.get(node.parent ?? '');
      leaves.add(parent?.type === 'compound' ? parent : node);
    } else if (node?.type === 'compound' || node?.type === 'text' || node?.type === 'image') leaves.add(node);
  };
  for (const id of ids) add(doc.get(id));
  return [...leaves];
}

/**
 * Changes paints and strokes of parts of an instance. Values equal to those of the symbol are removed, so
 * that they follow the symbol again. Returns whether the patch applies to parts. Must run inside a
 * transaction.
 */
export function setPartOverrides(
  doc: Document,
  instance: SymbolInstance,
  partIds: readonly string[],
  patch: StylePatch,
): boolean {
  const keys = RECOLOR_KEYS.filter(key => key in patch);
  if (!keys.length) return false;
  const overrides: Record<string, PartOverride> = { ...instance.overrides };
  for (const part of partLeaves(doc, partIds)) {
    const own: Record<string, unknown> = { ...overrides[part.id] };
    const without = { ...part, ...instance.style } as Node;
    for (const key of keys) {
      if (part.type === 'image' && key !== 'opacity') continue;
      if (deepEqual(without[key] ?? null, patch[key] ?? null)) delete own[key];
      else own[key] = patch[key] ?? null;
    }
    if (Object.keys(own).length) overrides[part.id] = own;
    else delete overrides[part.id];
  }
  doc.update(instance.id, { overrides: Object.keys(overrides).length ? overrides : undefined });
  return true;
}

/** Returns the common value of the selected parts, `MIXED` if they differ, or undefined if there are none. */
export function commonPartValue(editor: Editor, key: string): unknown {
  const active = activeSymbolParts(editor);
  if (!active || !(RECOLOR_KEYS as readonly string[]).includes(key)) return undefined;
  const { inst, parts } = active;
  const values = partLeaves(editor.doc, parts).map(part => {
    const shown: Record<string, unknown> = { ...part, ...inst.style, ...overrideOf(inst, part.id) };
    return shown[key] ?? null;
  });
  if (!values.length) return undefined;
  return values.every(value => deepEqual(value, values[0])) ? values[0] : MIXED;
}

/** Returns whether a point hits a node. */
export type HitTest = (doc: DocumentView, node: Node, x: number, y: number, tolerance: number) => boolean;

export interface InstanceHit {
  vnode: Node;
  masterId: string | null;
  vdoc: DocumentView;
}

/** Returns the topmost part of an instance at a point. */
export function hitTestInstance(
  doc: DocumentView,
  instance: SymbolInstance,
  x: number,
  y: number,
  tolerance: number,
  hit: HitTest,
): InstanceHit | null {
  const { items, vdoc } = generateLive(doc, instance);
  const search = (nodes: readonly (Node | undefined)[]): Node | null => {
    for (const node of nodes.toReversed()) {
      if (!node || node.hidden) continue;
      const found =
        node.type === 'group'
          ? search(node.children.map(id => vdoc.get(id)))
          : hit(vdoc, node, x, y, tolerance)
            ? node
            : null;
      if (found) return found;
    }
    return null;
  };
  const vnode = search(items);
  return vnode && { vnode, masterId: masterOf(vnode) ?? null, vdoc };
}

/** Returns the generated nodes that represent parts of the symbol in an instance. */
export function partNodesInInstance(
  doc: DocumentView,
  instance: SymbolInstance,
  masterIds: readonly string[],
): { nodes: Node[]; vdoc: DocumentView } {
  const { items, vdoc } = generateLive(doc, instance);
  const nodes: Node[] = [];
  const search = (node: Node | undefined): void => {
    if (!node) return;
    if (masterIds.includes(masterOf(node) ?? '')) nodes.push(node);
    else if (node.type !== 'compound') for (const id of node.children ?? []) search(vdoc.get(id));
  };
  for (const item of items) search(item);
  return { nodes, vdoc };
}
