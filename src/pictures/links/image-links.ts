import { type DocumentView, walkArtwork } from '../../core/document/document-view';
import type { ImageNode } from '../../core/document/node';
import { imageInfo } from '../../io/pictures/image-info';

/** The states that a picture's file can be in, those first that need somebody. */
const LINK_STATES = ['missing', 'modified', 'linked', 'embedded'] as const;
export type LinkStatus = (typeof LINK_STATES)[number];

export type LinkOrder = 'order' | 'name' | 'kind' | 'status';

/** Every picture of a document from bottom to top, at last those in symbols. */
export function imageNodes(doc: DocumentView): ImageNode[] {
  const images: ImageNode[] = [];
  walkArtwork(doc, node => void (node.type === 'image' && images.push(node)));
  return images;
}

/** Whether a picture remembers the file that its pixels were taken from. */
export const hasLink = (node: ImageNode): boolean => !!node.link;

/** How people are told of a picture that the document holds. */
export const heldStatus = (node: ImageNode): string => (hasLink(node) ? 'Linked and embedded' : 'Embedded');

/** Whether the document holds only the address of a picture, and no pixels. */
export const isElsewhere = (doc: DocumentView, node: ImageNode): boolean =>
  !!doc.assets.get(node.asset)?.external;

/** What a look at the files has found, by the ids of the images: one that is newer, or is no longer where it was. */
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

/** The pictures to list; those that sort alike stay in the order in which they are painted. */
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
