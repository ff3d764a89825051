import type { LetterNames } from '../../core/document/letter-names';
import type { Asset, Node } from '../../core/document/node';
import { applyNodeOps } from './apply-node-ops';
import { applyCommentOps } from './comment-operations';
import type { ChangeBatch, DocumentComments, RoomState } from './records';

/**
 * A shared document as page and host work with it. It uses maps, since ids come from others and may be names
 * such as `__proto__`.
 */
export interface LiveRoomState {
  nodes: Map<string, Node>;
  assets: Map<string, Asset>;
  comments: DocumentComments | null;
  /** Letter names by text id, for texts whose letters no longer have their first names. */
  names: Map<string, LetterNames>;
}

export function parseRoomState({ nodes, assets, comments, names }: Partial<RoomState>): LiveRoomState {
  return {
    nodes: new Map(Object.entries(nodes ?? {})),
    assets: new Map(Object.entries(assets ?? {})),
    comments: comments ?? null,
    names: new Map(Object.entries(names ?? {})),
  };
}

export function serializeRoomState({ nodes, assets, comments, names }: LiveRoomState): RoomState {
  return {
    nodes: Object.fromEntries(nodes),
    assets: Object.fromEntries(assets),
    comments,
    ...(names.size && { names: Object.fromEntries(names) }),
  };
}

/**
 * Applies a shared change in place and returns the ids of the changed nodes. Existing assets are never
 * replaced.
 */
export function applyBatchToState(
  state: LiveRoomState,
  { nodes, assets, comments }: ChangeBatch,
): Set<string> {
  for (const [id, asset] of Object.entries(assets ?? {}))
    if (!state.assets.has(id)) state.assets.set(id, asset);
  if (comments) state.comments = applyCommentOps(state.comments, comments);
  return nodes ? applyNodeOps(state.nodes, nodes, state.names) : new Set();
}
