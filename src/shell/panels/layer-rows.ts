import { displayName } from '../../core/document/display-name';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { VersionedSet } from '../../core/document/versioned';

/** One line of the Layers panel. The node's record is looked up when the row is shown, since it changes often. */
export interface LayerRow {
  id: string;
  /** 0 for a top-level row. */
  depth: number;
  hasKids: boolean;
  open: boolean;
  /** Something above the row is hidden, or locked. */
  dimHidden: boolean;
  dimLocked: boolean;
}

export interface RowOptions {
  /** The ids of the rows that are open. */
  expanded: VersionedSet<string>;
  /** Lower case; empty for none. */
  filter: string;
  layersOnly: boolean;
  /** The only top row, in place of the layers. */
  isolation: string | null;
}

/** The rows of all nodes that can be reached by scrolling, topmost first. */
export function layerRows(doc: DocumentView, options: RowOptions): LayerRow[] {
  const { expanded, filter, layersOnly, isolation } = options;
  const isolated = isolation ? doc.get(isolation) : undefined;
  const tops = isolated ? [isolated.id] : doc.root.children;
  const matches = filter ? matchingNodes(doc, tops, filter) : null;
  const rows: LayerRow[] = [];

  const add = (ids: readonly string[], depth: number, dimHidden: boolean, dimLocked: boolean): void => {
    for (let i = ids.length - 1; i >= 0; i--) {
      const id = ids[i]!;
      const node = doc.get(id);
      if (!node || (matches && !matches.has(id))) continue;
      const kids = listedChildren(doc, node, layersOnly);
      const hasKids = kids.length > 0;
      const open = hasKids && (matches !== null || expanded.has(id));
      rows.push({ id, depth, hasKids, open, dimHidden, dimLocked });
      if (open) add(kids, depth + 1, dimHidden || !!node.hidden, dimLocked || !!node.locked);
    }
  };
  add(tops, 0, hasFlagAbove(doc, isolated, 'hidden'), hasFlagAbove(doc, isolated, 'locked'));
  return rows;
}

/** The rows of the latest document, worked out again only when an edit can have changed them. */
export class LayerRowMemory {
  private rows: LayerRow[] = [];
  private doc: Document | null = null;
  private version = -1;
  private key = '';

  read(doc: Document, options: RowOptions): LayerRow[] {
    const { expanded, filter, layersOnly, isolation } = options;
    const key = [expanded.version, layersOnly, isolation, filter].join('\n');
    const isKnown = doc === this.doc && key === this.key;
    if (!isKnown || !this.hasOnlyNewLeaves(doc, filter)) this.rows = layerRows(doc, options);
    this.doc = doc;
    this.key = key;
    this.version = doc.nodes.version;
    return this.rows;
  }

  /** Most edits change objects, not what holds them; a filter reads their names too. */
  private hasOnlyNewLeaves(doc: Document, filter: string): boolean {
    if (doc.nodes.version === this.version) return true;
    if (filter) return false;
    const changes = doc.nodes.changesSince(this.version);
    return !!changes?.every(id => doc.has(id) && !doc.get(id)!.children);
  }
}

/** What a row can open to. A compound path is one object to people. */
export function listedChildren(doc: DocumentView, node: Node, layersOnly = false): readonly string[] {
  if (!node.children || node.type === 'compound') return [];
  return layersOnly ? node.children.filter(id => doc.get(id)?.type === 'layer') : node.children;
}

/** All nodes that have the text in their name or somewhere below them, found in one pass from below. */
function matchingNodes(doc: DocumentView, tops: readonly string[], filter: string): Set<string> {
  const matches = new Set<string>();
  const visit = (id: string): boolean => {
    const node = doc.get(id);
    if (!node) return false;
    let hit = displayName(node).toLowerCase().includes(filter);
    for (const child of node.children ?? []) if (visit(child)) hit = true;
    if (hit) matches.add(id);
    return hit;
  };
  for (const id of tops) visit(id);
  return matches;
}

function hasFlagAbove(doc: DocumentView, node: Node | undefined, flag: 'hidden' | 'locked'): boolean {
  for (let up = node?.parent; up; up = doc.get(up)?.parent) if (doc.get(up)?.[flag]) return true;
  return false;
}
