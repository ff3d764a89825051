import { timeSlices } from '../../base/time-slices';
import { wholeBounds } from '../../core/bounds/node-bounds';
import type { DocumentView, NodeVisitor } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { artworkSettled } from '../../core/live/settled-artwork';
import { VirtualDocument } from '../../core/live/virtual-document';
import { CLIPBOARD_MARKER, type ClipboardData } from '../../editing/operations/clipboard-hooks';
import { withCommonPictures } from '../common-pictures';
import { svgDocumentInSlices } from '../svg/writer/svg-document';
import { hasLargePictures } from './large-pictures';
import { withSmallerPictures } from './smaller-pictures';

/**
 * Returns a copy as SVG for other programs, marked so that this program recognizes it; null if it shows
 * nothing. `doc` is the document that it was copied from. Doesn't block the page.
 */
export async function clipboardSVG(doc: DocumentView, data: ClipboardData): Promise<string | null> {
  const nodes = data.items.flatMap(item => item.nodes);
  // Nodes that are still in the document are read from there, where their live artwork is cached.
  if (nodes.every(node => doc.get(node.id) === node)) {
    const version = doc.nodesVersion;
    const svg = await writeItems(doc, data);
    if (doc.nodesVersion === version) return svg;
  }
  return writeItems(new CopiedArtwork(doc, data, nodes), data);
}

/** A document that contains only the copied nodes. */
class CopiedArtwork extends VirtualDocument {
  private readonly roots: readonly string[];

  constructor(base: DocumentView, { items }: ClipboardData, nodes: readonly Node[]) {
    super(base, new Map(nodes.map(node => [node.id, node])));
    this.roots = items.map(({ root }) => root);
    this.complete = true;
  }

  override walk(visitor: NodeVisitor, startId = 'root', depth = 0): void {
    const node = startId === 'root' ? null : this.get(startId);
    if (node === undefined || (node && visitor(node, depth) === false)) return;
    for (const id of node ? (node.children ?? []) : this.roots) this.walk(visitor, id, depth + 1);
  }
}

async function writeItems(full: DocumentView, data: ClipboardData): Promise<string | null> {
  const { items, stamp } = data;
  const nodes = items.flatMap(item => item.nodes);
  const view = hasLargePictures(data) ? await withSmallerPictures(full, nodes) : full;
  const ids = items.map(({ root }) => root);
  await artworkSettled(view, ids);
  const rect = wholeBounds(view, ids);
  if (!rect) return null;
  const comment = `${CLIPBOARD_MARKER}${stamp}`;
  const idPrefix = `tq${(stamp % 1_000_000).toString(36)}-`;
  const writing = { rect, ids, cull: false, isPart: true, comment, idPrefix };
  return withCommonPictures(await svgDocumentInSlices(view, writing, timeSlices()));
}
