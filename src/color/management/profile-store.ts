import {
  listProfiles,
  type ProfileEntry,
  profileEvents,
  registerProfile,
  unregisterProfile,
} from '../../engines/color/profiles/profile-registry';
import { makeCloudBackend } from '../../files/store/cloud-backend';
import { hasOriginPrivateFS, makeOriginPrivateBackend } from '../../files/store/private-backend';
import { makeMemoryBackend, type StorageBackend } from '../../files/store/storage-backend';
import type { App } from '../../shell/app/app';

/** The MIME type of profiles, for files and embedded assets. */
export const ICC_MIME = 'application/vnd.iccprofile';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The profiles that the user has loaded. */
    iccProfiles?: ProfileStore;
  }
}

export type ProfileLocation = 'cloud' | 'local' | 'memory';

const MAKE_BACKEND: Record<ProfileLocation, (app: App) => StorageBackend> = {
  cloud: app => makeCloudBackend(app.cirrane!, 'profiles'),
  local: () => makeOriginPrivateBackend('tessary-profiles'),
  memory: () => makeMemoryBackend(),
};

/**
 * Stores the profile files that the user loads, and registers them in the profile registry at the next start.
 */
export class ProfileStore {
  /** Whether the profiles of the current storage location have been read. */
  loaded = false;
  private readonly app: App;
  private readonly fixed?: StorageBackend;
  private loading: Promise<ProfileEntry[]> | null = null;
  private chosen: { key: ProfileLocation; backend: StorageBackend } | null = null;

  /** `fixed` replaces the default storage. */
  constructor(app: App, fixed?: StorageBackend) {
    this.app = app;
    this.fixed = fixed;
  }

  /** Determined on each access, since it changes when the user signs in or out. */
  get backend(): StorageBackend {
    if (this.fixed) return this.fixed;
    const { app } = this;
    const inCloud = !!app.cirrane?.fs && (app.env === 'app' || !!app.user);
    const key = inCloud ? 'cloud' : hasOriginPrivateFS() ? 'local' : 'memory';
    if (this.chosen?.key !== key) {
      this.chosen = { key, backend: MAKE_BACKEND[key](app) };
      this.loaded = false;
    }
    return this.chosen.backend;
  }

  get location(): ProfileLocation {
    return this.backend === this.fixed ? 'memory' : this.chosen!.key;
  }

  /**
   * Loads all stored profiles and returns the user's profiles. Never throws: unreadable files are skipped.
   */
  load(force = false): Promise<ProfileEntry[]> {
    const { backend } = this;
    if (this.loading) return this.loading;
    if (this.loaded && !force) return Promise.resolve(this.list());
    this.loading = this.readAll(backend).finally(() => {
      this.loading = null;
    });
    return this.loading;
  }

  list(): ProfileEntry[] {
    return listProfiles().filter(({ source }) => source === 'user');
  }

  /**
   * Registers a profile and stores its file. Throws an error with a message for the user if it is invalid.
   */
  async add(data: Uint8Array | ArrayBuffer | Blob): Promise<ProfileEntry> {
    const entry = registerProfile(data instanceof Blob ? await data.arrayBuffer() : data);
    await this.backend.writeBlob(fileNameOf(entry.id), new Blob([entry.bytes()!], { type: ICC_MIME }));
    return entry;
  }

  /** Removes one of the user's profiles and its file. Returns false for other profiles. */
  async remove(id: string): Promise<boolean> {
    if (!this.list().some(entry => entry.id === id)) return false;
    await this.backend.remove(fileNameOf(id));
    return unregisterProfile(id);
  }

  private async readAll(backend: StorageBackend): Promise<ProfileEntry[]> {
    const files = await backend.list('').catch(() => []);
    for (const { name, isDir } of files) {
      if (isDir || !/\.ic[cm]$/i.test(name)) continue;
      try {
        const file = await backend.readBlob(name);
        if (file) registerProfile(await file.arrayBuffer());
      } catch {
        // The file isn't a profile or can't be read.
      }
    }
    // The storage location changes if the user signs in while files are loading.
    if (this.backend !== backend) return this.readAll(this.backend);
    this.loaded = true;
    profileEvents.emit('loaded');
    return this.list();
  }
}

const fileNameOf = (id: string): string => `${id.replace(/^icc:/, '')}.icc`;
