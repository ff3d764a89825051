import type { GroupNode, LiveObject, Node } from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';

/** An area of the group where some children have their own stacking order. In document coordinates. */
export interface InterlaceZone {
  /** Closed outlines with the even-odd fill rule. */
  subpaths: Subpath[];
  /** The ids of the affected children, from bottom to top. */
  order: string[];
}

export interface InterlaceRecord extends LiveObject {
  kind: 'interlace';
  /** Later zones are in front of earlier ones. */
  zones: readonly InterlaceZone[];
}

export type InterlaceNode = GroupNode & { live: InterlaceRecord };

export function isInterlace(node: Node | null | undefined): node is InterlaceNode {
  return node?.type === 'group' && node.live?.kind === 'interlace';
}
