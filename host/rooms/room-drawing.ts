import type { Asset, Node } from '../../src/core/document/node';
import { SYMBOLS_NODE_ID } from '../../src/core/document/symbol-records';
import { RESET_GAP } from '../../src/engines/sharing/api';
import { applyNodeOps } from '../../src/engines/sharing/apply-node-ops';
import { CollabError } from '../../src/engines/sharing/collab-error';
import { OverlayMap } from '../../src/engines/sharing/overlay-map';
import type { ChangeBatch } from '../../src/engines/sharing/records';
import {
  applyBatchToState,
  type LiveRoomState,
  serializeRoomState,
} from '../../src/engines/sharing/room-state';
import { checkRecord } from '../../src/files/format/check-records';
import { soundAssets } from '../../src/files/format/validate-data';
import { MAX_DECODED_BYTES } from '../../src/files/format/write-document';
import { namedAssets } from './named-assets';
import type { RoomRecords } from './room-records';

const CHECKPOINT_EVERY = 200;

/** Maximum bytes of stored changes. Beyond that, the oldest are removed until half is left. */
const MOST_LOGGED = 200_000_000;

/**
 * Milliseconds for replaying changes, beyond which a checkpoint is stored. Opening the drawing takes this
 * long.
 */
const MOST_EFFORT = 1000;

/** How long the JSON text for newcomers stays cached, in milliseconds. */
const MOST_PATIENCE = 5000;

/** Maximum nesting of containers, as in files. */
const MAX_DEPTH = 1000;

/** Characters of assets that stay in memory although the drawing no longer shows them. */
const MOST_UNSEEN = 32_000_000;

interface KeptDrawing {
  seq: number;
  /** Its assets are those that the drawing shows, and some that it showed recently. */
  state: LiveRoomState;
  /** Ids of all other assets ever shared in the room. Some clients may lack them. */
  hidden: Set<string>;
  /** Milliseconds spent reading and applying changes since the last checkpoint. */
  effort: number;
}

/** The current state of a shared drawing. */
export class RoomDrawing {
  private readonly room: RoomRecords;
  private kept: KeptDrawing | null = null;
  private text: { seq: number; text: string } | null = null;
  private textTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(room: RoomRecords) {
    this.room = room;
  }

  /** Returns the state after applying all changes stored since the last call. */
  load(): KeptDrawing {
    const { room, kept: old } = this;
    const { head } = room;
    const kept = old && old.seq <= head ? old : fromCheckpoint(room);
    const begun = performance.now();
    for (const { seq, batch } of kept.seq < head ? room.changes(kept.seq + 1, head) : []) {
      applyBatchToState(kept.state, batch);
      kept.seq = seq;
      if (!batch.assets) continue;
      for (const id of Object.keys(batch.assets)) kept.hidden.delete(id);
      if (assetsSize(kept.state.assets.values()) > MAX_DECODED_BYTES + MOST_UNSEEN) hideUnseen(kept);
    }
    kept.effort += performance.now() - begun;
    if (kept !== old) {
      hideUnseen(kept);
      takeShown(room, kept);
    }
    this.kept = kept;
    return kept;
  }

  /** Returns the state for somebody who joins, without assets that are no longer shown. */
  loadForNewcomer(): KeptDrawing {
    const kept = this.load();
    hideUnseen(kept);
    return kept;
  }

  /** Returns the same as JSON. The text is cached, since a whole class may join at once. */
  textForNewcomer(): { seq: number; text: string } {
    const { seq, state } = this.loadForNewcomer();
    if (this.text?.seq !== seq) this.text = { seq, text: JSON.stringify(serializeRoomState(state)) };
    clearTimeout(this.textTimer);
    const { text } = this;
    this.textTimer = setTimeout(() => {
      this.text = null;
    }, MOST_PATIENCE).unref();
    return text;
  }

  /**
   * Returns assets that a change uses again, such as after undoing a deletion, and that some clients may
   * lack.
   */
  broughtBack({ nodes = [] }: ChangeBatch): Record<string, Asset> {
    return this.room.assets(namedAssets(nodes, this.load().hidden));
  }

  /** Stores a checkpoint if one is due, and removes changes that nobody will request. */
  keepCheckpoint(): void {
    const { room } = this;
    const kept = this.load();
    const isDue =
      !(room.head % CHECKPOINT_EVERY) || kept.effort > MOST_EFFORT || room.logWeight > MOST_LOGGED;
    if (!isDue) return;
    const { seq, state } = kept;
    kept.effort = 0;
    try {
      room.transaction(() => {
        const { nodes, comments, names } = state;
        room.checkpoint = { seq, nodes: [...nodes], comments, names: [...names] };
        room.forgetBefore(seq - RESET_GAP, MOST_LOGGED / 2);
      });
    } catch (error) {
      // The changes are all stored, so this can fail. The next load only takes longer.
      console.error(error);
    }
  }
}

function fromCheckpoint(room: RoomRecords): KeptDrawing {
  const { seq, nodes, comments, names } = room.checkpoint!;
  const state = { nodes: new Map(nodes), assets: new Map<string, Asset>(), comments, names: new Map(names) };
  return { seq, state, hidden: new Set(room.assetIds()), effort: 0 };
}

/** Loads only the assets that the drawing shows. */
function takeShown(room: RoomRecords, { state: { nodes, assets }, hidden }: KeptDrawing): void {
  for (const [id, asset] of Object.entries(room.assets(namedAssets(nodes.values(), hidden)))) {
    assets.set(id, asset);
    hidden.delete(id);
  }
}

function hideUnseen({ state: { nodes, assets }, hidden }: KeptDrawing): void {
  const seen = namedAssets(nodes.values(), assets.keys());
  for (const id of [...assets.keys()])
    if (!seen.has(id)) {
      assets.delete(id);
      hidden.add(id);
    }
}

/**
 * Throws if a change would leave the drawing in a state that opening a file would repair. All clients, also
 * later ones, rely on the result.
 */
export function checkOutcome(state: LiveRoomState, { nodes: ops, assets = {} }: ChangeBatch): void {
  const { nodes } = state;
  const added = soundAssets(assets);
  if (added.size < Object.keys(assets).length) throw new CollabError('Invalid image data.', 400);
  const next = new OverlayMap(nodes);
  const moved: string[] = [];
  for (const id of ops ? applyNodeOps(next, ops, new OverlayMap(state.names)) : []) {
    const node = next.get(id);
    if (!node) continue;
    if (isMisplaced(id, node) || checkRecord(id, node) !== node)
      throw new CollabError('Invalid object.', 400);
    if (node.children && nodes.get(id)?.parent !== node.parent) moved.push(id);
  }
  if (areTooDeep(next, moved)) throw new CollabError('The artwork is nested too deeply.', 422);

  const pictures = new Map([...added, ...state.assets]);
  if (assetsSize(pictures.values()) <= MAX_DECODED_BYTES) return;
  if (!added.size && !namedAssets(ops ?? [], pictures.keys()).size) return;
  // Beyond this size nobody could save or join the drawing.
  const all = Array.from(new Set([...nodes.keys(), ...next.own.keys()]), id => next.get(id));
  const shown = new Set([...added.keys(), ...namedAssets(all, pictures.keys())]);
  if (assetsSize(Array.from(shown, id => pictures.get(id)!)) > MAX_DECODED_BYTES)
    throw new CollabError('This change is too large to share.', 413);
}

/**
 * Whether a node breaks the tree: the root can't have a parent, and only the symbols node can have the type
 * `symbols`.
 */
function isMisplaced(id: string, { type, parent }: Node): boolean {
  return id === 'root' ? parent != null : (id === SYMBOLS_NODE_ID) !== (type === 'symbols');
}

export function assetsSize(assets: Iterable<Asset>): number {
  let size = 0;
  for (const { data } of assets) size += data.length;
  return size;
}

/** Whether moved containers or their contents are nested too deeply. Visits each node once. */
function areTooDeep(nodes: OverlayMap, moved: readonly string[]): boolean {
  const depths = new Map<string, number>();
  const depthOf = (id: string): number => {
    const way: string[] = [];
    let up: string | null | undefined = id;
    for (; up && !depths.has(up) && way.length <= MAX_DEPTH; up = nodes.get(up)?.parent) way.push(up);
    let depth = up ? (depths.get(up) ?? MAX_DEPTH) : 0;
    for (const each of way.reverse()) depths.set(each, ++depth);
    return depth;
  };
  const open = [...moved];
  const visited = new Set<string>();
  for (let id = open.pop(); id !== undefined; id = open.pop()) {
    if (visited.has(id)) continue;
    visited.add(id);
    const { children = [] } = nodes.get(id) ?? {};
    if (depthOf(id) + (children.length ? 1 : 0) > MAX_DEPTH) return true;
    for (const child of children) if (nodes.get(child)?.children) open.push(child);
  }
  return false;
}
