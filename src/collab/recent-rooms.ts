import { TaskQueue } from '../base/task-queue';
import type { FileBinding } from '../core/editor/editor-types';
import type { Role } from '../engines/sharing/roles';
import type { CloudKeyValueStore } from '../shell/app/cloud-sdk';

const COLLAB_DOCS_KEY = 'tessary-collab-docs-v1';
const COLLAB_DOCS_MAX = 50;

/** A shared document that the user had open. */
export interface SharedDocEntry {
  room: string;
  name: string;
  /** The owner's name; empty when unknown. */
  owner: string;
  role: Role;
  opened: number;
  /** The owner's own file, from which the document was shared. */
  file?: Pick<FileBinding, 'kind' | 'name' | 'path' | 'handleId'>;
}

/** The user's recently opened shared documents, newest first. Storage errors are ignored. */
export class RecentRooms {
  private readonly store: CloudKeyValueStore | undefined;
  private readonly queue = new TaskQueue();

  constructor(store: CloudKeyValueStore | undefined) {
    this.store = store;
  }

  async list(): Promise<SharedDocEntry[]> {
    const entries = await this.store?.get(COLLAB_DOCS_KEY).catch(() => null);
    return Array.isArray(entries) ? entries : [];
  }

  remember(entry: Omit<SharedDocEntry, 'opened'>): Promise<void> {
    return this.change(entries => {
      const known = entries.find(({ room }) => room === entry.room);
      return [{ ...known, ...entry, opened: Date.now() }, ...without(entries, entry.room)];
    });
  }

  forget(room: string): Promise<void> {
    return this.change(entries => without(entries, room));
  }

  private change(edit: (entries: SharedDocEntry[]) => SharedDocEntry[]): Promise<void> {
    return this.queue.run(async () => {
      const entries = edit(await this.list()).slice(0, COLLAB_DOCS_MAX);
      await this.store?.set(COLLAB_DOCS_KEY, entries, { disableSharing: true }).catch(() => {});
    });
  }
}

const without = (entries: readonly SharedDocEntry[], room: string) =>
  entries.filter(entry => entry.room !== room);
