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

/** The MIME type of profiles, as files and inside documents. */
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
 * Keeps the files of the profiles that the user loads, so that the next run has them again. The rest of the program
 * finds them in the profile registry.
 */
export class ProfileStore {
  /** Whether the files of the place that is used now have been read. */
  loaded = false;
  private readonly app: App;
  private readonly fixed?: StorageBackend;
  private loading: Promise<ProfileEntry[]> | null = null;
  private chosen: { key: ProfileLocation; backend: StorageBackend } | null = null;

  /** `fixed` takes the place of wherever files would be kept. */
  constructor(app: App, fixed?: StorageBackend) {
    this.app = app;
    this.fixed = fixed;
  }

  /** Chosen anew each time, since signing in or out changes it. */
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

  /** The user's profiles, with those of the last run. Never fails: what can't be read is left out. */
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

  /** Registers a profile and keeps its file. Fails with a sentence for what is no usable profile. */
  async add(data: Uint8Array | ArrayBuffer | Blob): Promise<ProfileEntry> {
    const entry = registerProfile(data instanceof Blob ? await data.arrayBuffer() : data);
    await this.backend.writeBlob(fileNameOf(entry.id), new Blob([entry.bytes()!], { type: ICC_MIME }));
    return entry;
  }

  /** Forgets one of the user's profiles and its file; answers false for any other. */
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
        // Somebody put another file there, or it can't be reached now.
      }
    }
    // Who signed in meanwhile has other files.
    if (this.backend !== backend) return this.readAll(this.backend);
    this.loaded = true;
    profileEvents.emit('loaded');
    return this.list();
  }
}

const fileNameOf = (id: string): string => `${id.replace(/^icc:/, '')}.icc`;
