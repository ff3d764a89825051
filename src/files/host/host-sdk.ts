import type { CloudFileSystem, CloudItem, CloudSdk, PickerResult } from '../../shell/app/cloud-sdk';
import { askHost, enterHost, type HostAccess } from './host-access';

const LINE_RETRY = 3000;

/**
 * The cloud desktop's interface over the local host: files are real ones in a folder of its disk, and whoever it let
 * in is signed in from the start.
 */
export function createHostSdk({ token, username, uuid, folder }: HostAccess): CloudSdk {
  const ask = async (
    operation: string,
    query: Record<string, string>,
    body?: BodyInit,
  ): Promise<Response> => {
    const address = `/host/${operation}?${new URLSearchParams(query)}`;
    const used = token;
    const response = await askHost(address, { method: 'POST', headers: { 'X-Tessary-Token': used }, body });
    if (response.status === 204) throw Object.assign(new Error('File not found'), { code: 'not_found' });
    if (response.ok) return response;
    const { code, message } = await response.json().catch(() => ({}));
    if (code === 'wrong_token') {
      // The host was started anew, and this page is still its own; else it says why not.
      const access = await enterHost();
      if (access.uuid === uuid) token = access.token;
      if (token !== used) return ask(operation, query, body);
    }
    throw Object.assign(new Error(message || response.statusText), { code, status: response.status });
  };
  const answer = async (operation: string, query: Record<string, string>, body?: BodyInit) =>
    (await ask(operation, query, body)).json();
  const withRead = (item: CloudItem): CloudItem => ({ ...item, read: () => fs.read(item.path!) });

  const fs: Required<CloudFileSystem> = {
    read: async path => (await ask('read', { path })).blob(),
    write: async (path, data, { dedupeName = false, unchangedSince } = {}) => {
      const since = unchangedSince && { unchangedSince: String(unchangedSince) };
      return withRead(await answer('write', { path, ...(dedupeName && { dedupeName: '' }), ...since }, data));
    },
    readdir: async path => (await answer('readdir', { path })).map(withRead),
    stat: async path => withRead(await answer('stat', { path })),
    rename: async (path, name) => withRead(await answer('rename', { path, name })),
    delete: async (path, { recursive = false } = {}) =>
      answer('delete', { path, ...(recursive && { recursive: '' }) }),
    mkdir: async path => withRead(await answer('mkdir', { path })),
    getReadURL: async path => URL.createObjectURL(await fs.read(path)),
  };

  const home = `/${username}`;
  const folderOf = async (_: 'folder', { name }: { name: string }) =>
    name === 'Documents' ? `${home}/Documents` : false;
  const placeOf = (path: string) =>
    folder && path.startsWith(home) ? folder + path.slice(home.length) : path;
  const storage = { fs, home, placeOf };
  const pickers = () => import('./storage-pickers');
  let signedIn = true;

  /** Holds a line to the host, and makes a new one when it broke or the host was started again. */
  const keepLine = (session: string): void => {
    const address = new URL(`/host/live?${new URLSearchParams({ session })}`, location.href);
    const line = new WebSocket(address.href.replace('http', 'ws'), ['tessary', token]);
    const again = () => answer('live', {}).then(() => keepLine(session), retry);
    const retry = () => setTimeout(again, LINE_RETRY);
    line.onclose = retry;
  };

  return {
    env: 'web',
    fs,
    kv: {
      get: key => answer('get', { key }),
      set: (key, value) => answer('set', { key }, JSON.stringify(value ?? null)),
      del: key => answer('del', { key }),
    },
    placeOf,
    people:
      folder === null
        ? undefined
        : {
            list: () => answer('people', {}),
            invite: name => answer('invite', { name }),
            readdress: of => answer('readdress', { uuid: of }),
            withdraw: of => answer('withdraw', { uuid: of }),
          },
    pages: { announce: keepLine, running: () => answer('live', {}) },
    auth: {
      isSignedIn: () => signedIn,
      getUser: async () => (signedIn ? { username, uuid } : null),
      signIn: async () => void (signedIn = true),
      signOut: async () => void (signedIn = false),
    },
    perms: { check: folderOf, request: folderOf },
    ui: {
      showOpenFilePicker: options =>
        pickers().then(({ pickStoredFiles }) => pickStoredFiles(storage, options)) as PickerResult<
          CloudItem | CloudItem[]
        >,
      showSaveFilePicker: (data, name) =>
        pickers().then(({ saveStoredFile }) => saveStoredFile(storage, data, name)),
      showDirectoryPicker: () => pickers().then(({ pickStoredFolder }) => pickStoredFolder(storage)),
    },
  };
}
