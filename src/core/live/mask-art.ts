import { getOrMake } from '../../base/get-or-make';
import type { DocumentView, NodeVisitor } from '../document/document-view';
import type { GroupNode, Node, OpacityMask, Subtree } from '../document/node';
import { IDENTITY_MATRIX } from '../geometry/matrix';
import type { Matrix } from '../geometry/types';
import { VirtualDocument } from './virtual-document';

/** The artwork of an opacity mask, ready for drawing or export. */
export interface MaskArt {
  /** The document with the mask's own nodes in front. */
  view: DocumentView;
  root: Node;
  /** Maps the artwork to the position where it masks. */
  transform: Readonly<Matrix>;
  /** The mask is being edited, so its artwork is in the document and changes with each edit. */
  isEdited: boolean;
}

export function isMasked({ opacityMask }: Pick<Node, 'opacityMask'>): boolean {
  return !!opacityMask && !opacityMask.disabled;
}

/** Returns the artwork of a mask. While it is being edited, that is the group in the document. */
export function maskArtOf(doc: DocumentView, { art, transform, editing }: OpacityMask): MaskArt | null {
  const group = editing ? doc.get(editing) : undefined;
  if (group?.type === 'group' && group.maskEdit && !standsIn(doc, group.maskEdit.owner, group)) {
    const root = plainMaskGroup(group);
    const view = new MaskArtView(doc, { root: root.id, nodes: [root] });
    return { view, root, transform: IDENTITY_MATRIX, isEdited: true };
  }
  const view = maskArtView(doc, art);
  const root = view.get(art.root);
  return root ? { view, root, transform, isEdited: false } : null;
}

/** Whether a node is inside a group. An object that is part of its own mask would cause endless recursion. */
function standsIn(doc: DocumentView, id: string, group: Node): boolean {
  for (let node = doc.get(id); node; node = doc.get(node.parent ?? '')) if (node.id === group.id) return true;
  return false;
}

/** A view in which artwork stored inside a record can be found like nodes of the document. */
class MaskArtView extends VirtualDocument {
  private readonly start: string;

  constructor(base: DocumentView, { root, nodes }: Subtree) {
    super(base, new Map(nodes.map(node => [node.id, node])));
    this.start = root;
    this.complete = true;
  }

  override walk(visitor: NodeVisitor, startId = this.start, depth = 0): void {
    const node = this.get(startId);
    if (!node || visitor(node, depth) === false) return;
    for (const id of node.children ?? []) this.walk(visitor, id, depth + 1);
  }
}

const views = new WeakMap<Subtree, MaskArtView>();

function maskArtView(doc: DocumentView, art: Subtree): MaskArtView {
  const known = views.get(art);
  if (known?.base === doc) return known;
  const view = new MaskArtView(doc, art);
  views.set(art, view);
  return view;
}

const plainGroups = new WeakMap<GroupNode, GroupNode>();

/**
 * Returns the group in which a mask is edited as a normal, visible group. Always the same record, since
 * caches are keyed by it.
 */
export function plainMaskGroup(group: GroupNode): GroupNode {
  return getOrMake(plainGroups, group, () => ({ ...group, hidden: false, maskEdit: undefined }));
}
