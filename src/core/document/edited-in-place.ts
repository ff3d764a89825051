import { DerivedDocument } from './derived-document';
import type { DocumentView } from './document-view';
import { withoutInnerLayers } from './inner-layers';
import type { Node, RootRecord } from './node';

/**
 * Some artwork lives outside the drawing and comes into it only to be edited there with the ordinary tools: the art of
 * a symbol, the tile of a pattern. While it does, it is part of the document, so that undo, redo and files know of it;
 * but it is no part of the drawing:
 *
 * - Files, print and pictures show the drawing without it: whoever writes them reads `asDrawn(doc)`.
 * - What collaborators edit that way is neither drawn nor clicked here (`leftOut`), listed nor saved (`editedByOthers`).
 * - An editing mode follows `editsHere(doc)`: it is entered by what was done, undone or opened in this window, never by
 *   a collaborator's change. Who wants to edit the same joins it (`joinEdit` of the editor).
 *
 * A feature adds to `editsInPlace` how to find its artwork in a document, and syncs its mode on the editor's
 * `doc-change` after a commit.
 */
export interface EditInPlace {
  /** The node that stands in the drawing only to be edited. */
  id: string;
  /** The node, or the nodes, in whose place it is shown meanwhile. */
  insteadOf?: string | readonly string[] | null;
}

/** Each answers what its feature has brought into the document, the outermost first. It is asked often: it must be quick. */
export const editsInPlace = new Set<(doc: DocumentView) => readonly EditInPlace[]>();

interface Followed {
  /** What was being edited at the last commit, and whether it is a collaborator who does. */
  isRemote: Map<string, boolean>;
  version: number | undefined;
  leftOut: ReadonlySet<string>;
}

const NOTHING: ReadonlySet<string> = new Set();
const documents = new WeakMap<DocumentView, Followed>();
const drawings = new WeakMap<DocumentView, DocumentView>();

/** To be called after each commit, and for a document that was opened, before anybody asks. */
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

/** What is being edited in place in this window. */
export function editsHere(doc: DocumentView): EditInPlace[] {
  const isRemote = documents.get(doc)?.isRemote;
  return allEdits(doc).filter(({ id }) => !isRemote?.get(id));
}

/**
 * Has this window take part in an edit of somebody else, who may have left it open long ago, and in those around it. Answers
 * whether there is one.
 */
export function takePart(doc: DocumentView, id: string): boolean {
  const followed = documents.get(doc);
  if (!followed?.isRemote.get(id)) return false;
  for (let up: string | null | undefined = id; up; up = doc.get(up)?.parent)
    if (followed.isRemote.has(up)) followed.isRemote.set(up, false);
  followed.version = undefined;
  return true;
}

/** The nodes that the canvas doesn't show and clicks go through; mostly none. */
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

/** What collaborators have brought into the drawing to edit it. Neither files of one's own nor lists of layers have it. */
export function editedByOthers(doc: DocumentView): ReadonlySet<string> {
  const isRemote = documents.get(doc)?.isRemote;
  if (!isRemote?.size) return NOTHING;
  return new Set([...isRemote.keys()].filter(id => isRemote.get(id)));
}

/**
 * The top-level layers that can be drawn in and that commands for all layers are about: while a pattern is edited they leave
 * the drawing alone, and the pattern of a colleague as long as that one edits it.
 */
export function layersInReach(doc: DocumentView): readonly Node[] {
  const absent = leftOut(doc);
  return doc.root.children.flatMap(id => (absent.has(id) ? [] : (doc.get(id) ?? [])));
}

const withoutInnerTemplates = withoutInnerLayers(layer => layer.template);

/**
 * The drawing as files show it: without what is only being edited in it, and without templates among the sublayers. Mostly
 * the document itself.
 */
export function asDrawn(doc: DocumentView): DocumentView {
  return withoutInnerTemplates(withoutEdits(doc));
}

/** The drawing without what is only being edited in it. */
export function withoutEdits(doc: DocumentView): DocumentView {
  if (doc instanceof Drawing || !allEdits(doc).length) return doc;
  let drawing = drawings.get(doc);
  if (!drawing) drawings.set(doc, (drawing = new Drawing(doc)));
  return drawing;
}

function allEdits(doc: DocumentView): EditInPlace[] {
  return [...editsInPlace].flatMap(find => find(doc));
}

/** A document in which what is being edited in place stands nowhere. The artwork itself can still be asked for. */
class Drawing extends DerivedDocument {
  private version: number | undefined;
  private containers = new Map<string, Node>();

  override get root(): RootRecord {
    return this.get('root') as RootRecord;
  }

  get(id: string): Node | undefined {
    if (this.version === undefined || this.version !== this.nodesVersion) this.look();
    return this.containers.get(id) ?? this.base.get(id);
  }

  /** Finds the containers that hold such artwork. */
  private look(): void {
    this.version = this.nodesVersion;
    this.containers = new Map();
    for (const { id } of allEdits(this.base)) {
      const parent = this.base.get(id)?.parent ?? '';
      const container = this.containers.get(parent) ?? this.base.get(parent);
      if (!container?.children) continue;
      const children = container.children.filter(child => child !== id);
      this.containers.set(parent, { ...container, children } as Node);
    }
  }
}
