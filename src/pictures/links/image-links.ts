import { type DocumentView, walkArtwork } from '../../core/document/document-view';
import type { ImageNode } from '../../core/document/node';
import { imageInfo } from '../../io/pictures/image-info';

/** The states of an image's file, sorted by how urgently they need attention. */
const LINK_STATES = ['missing', 'modified', 'linked', 'embedded'] as const;
export type LinkStatus = (typeof LINK_STATES)[number];

export type LinkOrder = 'order' | 'name' | 'kind' | 'status';

/** Returns all images of a document from bottom to top, followed by those in symbols. */
export function imageNodes(doc: DocumentView): ImageNode[] {
  const images: ImageNode[] = [];
  walkArtwork(doc, node => void (node.type === 'image' && images.push(node)));
  return images;
}

/** Returns whether an image is linked to the file that it was read from. */
export const hasLink = (node: ImageNode): boolean => !!node.link;

/** Returns the label for an image whose data is in the document. */
export const heldStatus = (node: ImageNode): string => (hasLink(node) ? 'Linked and embedded' : 'Embedded');

/** Returns whether the document only has the address of an image, and not its data. */
export const isElsewhere = (doc: DocumentView, node: ImageNode): boolean =>
  !!doc.assets.get(node.asset)?.external;

/**
 * The results of the last check by image id: `modified` if the file is newer than the image, `missing` if it
 * is gone.
 */
export type FoundLinks = ReadonlyMap<string, 'modified' | 'missing'>;

export function linkStatus(doc: DocumentView, node: ImageNode, found?: FoundLinks): LinkStatus {
  if (!doc.assets.get(node.asset)?.data) return 'missing';
  if (hasLink(node)) return found?.get(node.id) ?? 'linked';
  return isElsewhere(doc, node) ? 'linked' : 'embedded';
}

export interface LinkFilter {
  show?: LinkStatus | 'all';
  sort?: LinkOrder;
  found?: FoundLinks;
}

/** Returns the images to list. Those that sort equally stay in painting order. */
export function listLinks(
  doc: DocumentView,
  { show = 'all', sort = 'order', found }: LinkFilter = {},
): ImageNode[] {
  const images = imageNodes(doc).filter(node => show === 'all' || linkStatus(doc, node, found) === show);
  if (sort === 'order') return images;
  const keyOf = (node: ImageNode): string[] => {
    const { name, format } = imageInfo(doc, node);
    const first = {
      name: [],
      kind: [format],
      status: [String(LINK_STATES.indexOf(linkStatus(doc, node, found)))],
    }[sort];
    return [...first, name.toLowerCase()];
  };
  const keys = new Map(images.map(node => [node, keyOf(node)]));
  return images.sort((a, b) => compareKeys(keys.get(a)!, keys.get(b)!));
}

function compareKeys(a: readonly string[], b: readonly string[]): number {
  const at = a.findIndex((part, i) => part !== b[i]);
  return at < 0 ? 0 : a[at] < b[at] ? -1 : 1;
}
