import type { GroupNode, LiveObject, Node } from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';

/** An area, in document points, in which some children of the group are stacked in an order of their own. */
export interface InterlaceZone {
  /** Closed, filled by the even-odd rule. */
  subpaths: Subpath[];
  /** Ids of children from bottom to top; only those that take part. */
  order: string[];
}

export interface InterlaceRecord extends LiveObject {
  kind: 'interlace';
  /** Later ones lie over earlier ones. */
  zones: readonly InterlaceZone[];
}

export type InterlaceNode = GroupNode & { live: InterlaceRecord };

export function isInterlace(node: Node | null | undefined): node is InterlaceNode {
  return node?.type === 'group' && node.live?.kind === 'interlace';
}
