import { loadOnce } from '../../base/load-once';
import type { CloudAi, CloudFileSystem, CloudItem, CloudSdk, PickerResult } from '../../shell/app/cloud-sdk';
import { askPatiently } from './ask-patiently';
import type { HostAccess } from './host-access';
import { HostLine } from './host-line';

const pickers = loadOnce(() => import('./cloud-pickers'));

/**
 * Provides the cloud desktop's interface on top of the local host. Files are real ones on its disk, and
 * everybody with access is signed in.
 */
export function createHostSdk(access: HostAccess): CloudSdk {
  const { username, uuid, folder, service } = access;
  const host = new HostLine(access);
  const answer: HostLine['answer'] = (...question) => host.answer(...question);
  const withRead = (item: CloudItem): CloudItem => ({ ...item, read: () => fs.read(item.path!) });

  const fs: Required<CloudFileSystem> = {
    read: async path => (await host.ask('read', { path })).blob(),
    write: async (path, data, { dedupeName = false, overwrite = true, unchangedSince } = {}) => {
      const since = unchangedSince && { unchangedSince: String(unchangedSince) };
      const isFree = !dedupeName && !overwrite && { isNew: '' };
      const query = { path, ...(dedupeName && { dedupeName: '' }), ...isFree, ...since };
      return withRead(await answer('write', query, data));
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
  const cloud = { fs, home, placeOf };
  let signedIn = true;

  return {
    env: 'web',
    fs,
    kv: {
      get: key => answer('get', { key }),
      set: (key, value) => answer('set', { key }, JSON.stringify(value ?? null)),
      del: key => answer('del', { key }),
    },
    placeOf,
    fetchPicture: async address => (await host.ask('web-picture', { address })).blob(),
    people:
      folder === null
        ? undefined
        : {
            list: () => answer('people', {}),
            invite: name => answer('invite', { name }),
            readdress: of => answer('readdress', { uuid: of }),
            withdraw: of => answer('withdraw', { uuid: of }),
          },
    rooms: {
      call: async request => (await askPatiently(body => host.ask('/api', {}, body), request)).json(),
      connect: (room, session) => host.connect('/api/room', { room, session }),
    },
    ai: service ? hostAi(host, service.isLocal) : undefined,
    pages: { announce: session => host.announce(session), running: () => answer('live', {}) },
    auth: {
      isSignedIn: () => signedIn,
      getUser: async () => (signedIn ? { username, uuid } : null),
      signIn: async () => void (signedIn = true),
      signOut: async () => void (signedIn = false),
    },
    perms: { check: folderOf, request: folderOf },
    ui: {
      showOpenFilePicker: options =>
        pickers().then(({ pickCloudFiles }) => pickCloudFiles(cloud, options)) as PickerResult<
          CloudItem | CloudItem[]
        >,
      showSaveFilePicker: (data, name) =>
        pickers().then(({ saveCloudFile }) => saveCloudFile(cloud, data, name)),
      showDirectoryPicker: () => pickers().then(({ pickCloudFolder }) => pickCloudFolder(cloud)),
    },
  };
}

/** Connects to the host's service for text and pictures. A signal cancels requests on the host as well. */
function hostAi(host: HostLine, isLocal: boolean, signal?: AbortSignal): CloudAi {
  return {
    isLocal,
    until: end => hostAi(host, isLocal, end),
    chat: (prompt, image) => host.answer('chat', {}, JSON.stringify({ prompt, image }), signal),
    txt2img: (prompt, options) => host.answer('picture', {}, JSON.stringify({ prompt, options }), signal),
  };
}
