import { existsSync } from 'node:fs';
import { rm, stat, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { NO_SPACE } from '../host-error';
import { type RoomKey, RoomStore } from './room-store';

/** Bytes that are copied at once. */
const PART = 4_000_000;

/**
 * Gives each room a store of its own. Earlier versions had one for all of them; several processes that write to one damage
 * it. Ended in between, it begins again: the old store goes last.
 */
export async function splitStore(folder: string): Promise<void> {
  const files = ['data.mdb', 'lock.mdb'].map(name => join(folder, name));
  if (!existsSync(files[0])) return;
  const all = new RoomStore(folder);
  try {
    const rooms = keysByRoom(all);
    // What an attempt before this one has left behind takes space, too.
    for (const room of rooms.keys()) await rm(join(folder, room), { recursive: true, force: true });
    const { bavail, bsize } = await statfs(folder);
    if (bavail * bsize < (await stat(files[0])).size) throw NO_SPACE;
    for (const [room, keys] of rooms) await copy(all, keys, join(folder, room));
  } finally {
    await all.close();
  }
  for (const file of files) await rm(file, { force: true });
}

function keysByRoom(all: RoomStore): Map<string, RoomKey[]> {
  const rooms = new Map<string, RoomKey[]>();
  for (const key of all.keys([''], ['\u{10ffff}'])) {
    // Guests stood beside the rooms.
    const room = String(key[0] || all.get<{ room: string }>(key)!.room);
    const keys = rooms.get(room) ?? [];
    rooms.set(room, keys);
    keys.push(key);
  }
  return rooms;
}

async function copy(all: RoomStore, keys: readonly RoomKey[], folder: string): Promise<void> {
  const own = new RoomStore(folder);
  try {
    for (let next = 0; next < keys.length; ) {
      own.transaction(() => {
        for (let size = 0; next < keys.length && size < PART; next++) {
          own.put(keys[next], all.get(keys[next]));
          size += own.sizeOf(keys[next]);
        }
      });
      // The host has others to answer meanwhile.
      await setImmediate();
    }
  } finally {
    await own.close();
  }
}
