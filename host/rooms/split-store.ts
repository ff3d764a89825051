import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { type RoomKey, RoomStore } from './room-store';

/** Bytes that are copied at once. */
const PART = 16_000_000;

/**
 * Gives each room a store of its own. Earlier versions had one for all of them; several processes that write to one damage
 * it. Ended in between, it begins again: the old store goes last.
 */
export async function splitStore(folder: string): Promise<void> {
  const files = ['data.mdb', 'lock.mdb'].map(name => join(folder, name));
  if (!existsSync(files[0])) return;
  const all = new RoomStore(folder);
  const rooms = new Map<string, RoomKey[]>();
  for (const key of all.keys([''], ['\u{10ffff}'])) {
    // Guests stood beside the rooms.
    const room = String(key[0] || all.get<{ room: string }>(key)!.room);
    const keys = rooms.get(room) ?? [];
    rooms.set(room, keys);
    keys.push(key);
  }
  for (const [room, keys] of rooms) {
    const own = new RoomStore(join(folder, room));
    for (let next = 0; next < keys.length; )
      own.transaction(() => {
        for (let size = 0; next < keys.length && size < PART; next++) {
          own.put(keys[next], all.get(keys[next]));
          size += own.sizeOf(keys[next]);
        }
      });
    await own.close();
  }
  await all.close();
  for (const file of files) await rm(file, { force: true });
}
