import { newUuid } from '../../base/new-uuid';
import type { CloudInterface, CloudItem, CloudSdk, PickerResult } from '../../shell/app/cloud-sdk';
import { handToDevice } from '../hand-to-device';
import { pickWithInput } from '../pick-files';
import { createDeviceFiles, type DeviceFiles } from './device-files';

const MAX_PICKED = 16;
const USER = Object.freeze({ username: 'Локальное хранилище', uuid: 'local-device' });

/**
 * Provides the cloud desktop's interface on top of this browser's storage, so that the program runs without
 * an account or server. `offline` turns off the features that need one.
 */
export function createDeviceStore(): CloudSdk {
  const { fs, kv } = createDeviceFiles();
  const sdk: CloudSdk & { onAuth: null } = {
    offline: true,
    env: 'web',
    onAuth: null,
    fs: Object.freeze(fs),
    kv: Object.freeze(kv),
    auth: Object.freeze({
      isSignedIn: () => true,
      getUser: async () => USER,
      getProfilePicture: async () => null,
    }),
    ui: Object.freeze(pickers(fs)),
  };
  return Object.seal(sdk);
}

function pickers(fs: DeviceFiles['fs']): CloudInterface {
  return {
    /** Copies each chosen file into a folder of its own, so that it can be saved there. */
    showOpenFilePicker: (async ({ multiple = false, accept = [] } = {}) => {
      const chosen = await pickWithInput(accept.toString(), { multiple });
      if (!chosen.length) return undefined;
      if (chosen.length > MAX_PICKED) throw new Error(`Maximum ${MAX_PICKED} files`);
      const items: CloudItem[] = [];
      for (const file of chosen)
        items.push(await fs.write(`Imports/${newUuid()}/${safeName(file.name)}`, file));
      return multiple ? items : items[0];
    }) as CloudInterface['showOpenFilePicker'],

    /** Downloads the file and keeps a copy in the store. */
    showSaveFilePicker: (async (data: Blob, suggestedName: string) => {
      const name = safeName(suggestedName);
      await handToDevice(data, name);
      return fs.write(`Documents/${name}`, data, { dedupeName: true });
    }) as (data: Blob, name: string) => PickerResult<CloudItem | undefined>,
  };
}

const safeName = (name: string) =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go.
  (name || 'Untitled').replace(/[/\\\0-\x1f]/g, '_').slice(0, 180);
