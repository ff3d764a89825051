import { getOrMake } from '../../base/get-or-make';
import { DerivedDocument } from './derived-document';
import { type DocumentView, untilChanged } from './document-view';
import { withoutInnerLayers } from './inner-layers';
import type { Node, RootRecord } from './node';

/**
 * Some artwork lives outside the layers and is put there only to be edited with the ordinary tools, such as
 * the artwork of a symbol or the tile of a pattern. Meanwhile it is part of the document, so that undo, redo
 * and saved documents include it, but not part of the drawing:
 *
 * - Exports, print and pictures leave it out: they read `asDrawn(doc)`.
 * - What collaborators edit this way is neither drawn nor clicked here (`leftOut`), listed nor saved
 *   (`editedByOthers`).
 * - Editing modes follow `editsHere(doc)`: a mode starts when something is done, undone or opened in this
 *   window, never by a collaborator's change. To edit the same artwork, call `joinEdit` of the editor.
 *
 * A feature adds a function to `editsInPlace` that finds its artwork in a document, and updates its mode on
 * the editor's `doc-change` after a commit.
 */
export interface EditInPlace {
  /** The node that is in the layers only to be edited. */
  id: string;
  /** The nodes that it replaces on the canvas meanwhile. */
  insteadOf?: string | readonly string[] | null;
}

/**
 * Return the artwork that a feature has put into a document for editing, outermost first. Called often, so
 * they must be fast.
 */
export const editsInPlace = new Set<(doc: DocumentView) => readonly EditInPlace[]>();

interface Followed {
  /** The nodes that were edited in place at the last commit, and whether a collaborator edits them. */
  isRemote: Map<string, boolean>;
  version: number | undefined;
  leftOut: ReadonlySet<string>;
}

const NOTHING: ReadonlySet<string> = new Set();
const documents = new WeakMap<DocumentView, Followed>();
const drawings = new WeakMap<DocumentView, DocumentView>();

/**
 * Updates which edits belong to this window. Must be called after each commit and after opening a document.
 */
export function followEdits(doc: DocumentView, isRemote = false): void {
  const edits = allEdits(doc);
  const before = documents.get(doc)?.isRemote;
  if (!edits.length && !before?.size) return;
  documents.set(doc, {
    isRemote: new Map(edits.map(({ id }) => [id, before?.get(id) ?? isRemote])),
    version: undefined,
    leftOut: NOTHING,
  });
}

/** Returns what is being edited in place in this window. */
export function editsHere(doc: DocumentView): EditInPlace[] {
  const isRemote = documents.get(doc)?.isRemote;
  return allEdits(doc).filter(({ id }) => !isRemote?.get(id));
}

/**
 * Makes this window join a collaborator's edit, which may have been left open long ago, and those around it.
 * Returns false if there is none.
 */
export function takePart(doc: DocumentView, id: string): boolean {
  const followed = documents.get(doc);
  if (!followed?.isRemote.get(id)) return false;
  for (let up: string | null | undefined = id; up; up = doc.get(up)?.parent)
    if (followed.isRemote.has(up)) followed.isRemote.set(up, false);
  followed.version = undefined;
  return true;
}

/** Returns the nodes that the canvas neither draws nor selects; usually none. */
export function leftOut(doc: DocumentView): ReadonlySet<string> {
  const followed = documents.get(doc);
  if (!followed?.isRemote.size) return NOTHING;
  if (followed.version === undefined || followed.version !== doc.nodesVersion) {
    followed.version = doc.nodesVersion;
    followed.leftOut = new Set(
      allEdits(doc).flatMap(({ id, insteadOf }) => (followed.isRemote.get(id) ? id : (insteadOf ?? []))),
    );
  }
  return followed.leftOut;
}

/**
 * Returns what collaborators have put into the drawing for editing. Saved files and layer lists leave it out.
 */
export function editedByOthers(doc: DocumentView): ReadonlySet<string> {
  const isRemote = documents.get(doc)?.isRemote;
  if (!isRemote?.size) return NOTHING;
  return new Set([...isRemote.keys()].filter(id => isRemote.get(id)));
}

/**
 * Returns the top-level layers that users can draw in and that commands for all layers affect. While a
 * pattern is edited, the layers of the drawing are left out. The pattern that a collaborator edits is always
 * left out.
 */
export function layersInReach(doc: DocumentView): readonly Node[] {
  const absent = leftOut(doc);
  return doc.root.children.flatMap(id => (absent.has(id) ? [] : (doc.get(id) ?? [])));
}

const withoutInnerTemplates = withoutInnerLayers(layer => layer.template);

/**
 * Returns the drawing as exports show it: without artwork that is only being edited in it, and without
 * template sublayers. Usually the document itself.
 */
export function asDrawn(doc: DocumentView): DocumentView {
  return withoutInnerTemplates(withoutEdits(doc));
}

/** Returns the drawing without artwork that is only being edited in it. */
export function withoutEdits(doc: DocumentView): DocumentView {
  if (doc instanceof Drawing || !allEdits(doc).length) return doc;
  return getOrMake(drawings, doc, () => new Drawing(doc));
}

function allEdits(doc: DocumentView): EditInPlace[] {
  return [...editsInPlace].flatMap(find => find(doc));
}

/** Returns the containers of artwork that is being edited in place, by id, without that artwork. */
const containersWithoutEdits = untilChanged((doc: DocumentView) => {
  const containers = new Map<string, Node>();
  for (const { id } of allEdits(doc)) {
    const parent = doc.get(id)?.parent ?? '';
    const container = containers.get(parent) ?? doc.get(parent);
    if (!container?.children) continue;
    const children = container.children.filter(child => child !== id);
    containers.set(parent, { ...container, children } as Node);
  }
  return containers;
});

/** Removes artwork that is being edited in place from all children lists. `get` still returns it. */
class Drawing extends DerivedDocument {
  override get root(): RootRecord {
    return this.get('root') as RootRecord;
  }

  get(id: string): Node | undefined {
    return containersWithoutEdits(this.base).get(id) ?? this.base.get(id);
  }
}
