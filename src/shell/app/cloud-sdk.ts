/**
 * The client object of the cloud desktop. The local host and the device store provide replacements with fewer
 * members, so check that optional ones exist.
 */
export interface CloudSdk {
  /** `app` inside the desktop, `web` elsewhere. */
  env?: string;
  /** True for the device store. */
  offline?: boolean;
  auth: CloudAuth;
  fs: CloudFileSystem;
  perms?: CloudPermissions;
  ui?: CloudInterface;
  kv?: CloudKeyValueStore;
  pages?: CloudPages;
  /** Only present if the user may manage access for others. */
  people?: CloudPeople;
  rooms?: CloudRooms;
  /** Loads an image from the web, from an `https:` address. */
  fetchPicture?(address: string): Promise<Blob>;
  /** Opens a file of the user in another app of the desktop. Rejects if it can't. */
  launchApp?(name: string, options: { file: string }): Promise<unknown>;
  ai?: CloudAi;
  /** Returns a path as the user knows it, for example its location on disk. */
  placeOf?(path: string): string;
  exit?(): void;
}

export interface CloudUser {
  username: string;
  uuid?: string;
}

export interface CloudAuth {
  isSignedIn(): boolean;
  getUser(): Promise<CloudUser | null>;
  getProfilePicture?(): Promise<string | null>;
  signIn?(): Promise<unknown>;
  signOut?(): Promise<unknown>;
}

export interface CloudItem {
  name: string;
  path?: string;
  is_dir?: boolean;
  isDir?: boolean;
  /** In seconds if below 10^12, otherwise in milliseconds. */
  modified?: number;
  size?: number;
  read?(): Promise<Blob>;
}

export interface CloudWriteOptions {
  /** If false, fails with the code `changed` when the name is taken. */
  overwrite?: boolean;
  /** Chooses a free name instead of failing. */
  dedupeName?: boolean;
  createMissingParents?: boolean;
  /**
   * Fails with the code `changed` if the file has another modification time than this, in milliseconds since
   * 1970.
   */
  unchangedSince?: number;
}

/**
 * Paths are absolute, or relative to the app's own folder. Errors have `code`, `status`, `name` and
 * `message`.
 */
export interface CloudFileSystem {
  read(path: string): Promise<Blob>;
  write(path: string, data: Blob | string, options?: CloudWriteOptions): Promise<CloudItem>;
  readdir(path: string): Promise<CloudItem[]>;
  stat(path: string): Promise<CloudItem>;
  rename?(path: string, newName: string): Promise<CloudItem>;
  delete(path: string, options?: { recursive?: boolean }): Promise<unknown>;
  mkdir(path: string, options?: CloudWriteOptions): Promise<CloudItem>;
  getReadURL?(path: string, expiry?: string): Promise<string>;
}

export interface CloudPermissions {
  check(kind: 'folder', options: { name: string; access: string }): Promise<unknown>;
  request(kind: 'folder', options: { name: string; access: string }): Promise<unknown>;
}

/** The result of a file picker. `orCanceled`, if present, resolves to undefined when the user cancels. */
export type PickerResult<T> = Promise<T> & { orCanceled?: Promise<T | undefined> };

export interface CloudInterface {
  showOpenFilePicker?(options: {
    multiple?: boolean;
    accept?: string[];
  }): PickerResult<CloudItem | CloudItem[]>;
  showSaveFilePicker?(data: Blob, suggestedName: string): PickerResult<CloudItem | undefined>;
  showDirectoryPicker?(options?: { multiple?: boolean }): PickerResult<CloudItem | undefined>;
  onLaunchedWithItems?(callback: (items: CloudItem[]) => void): void;
  onItemsOpened?(callback: (items: CloudItem[]) => void): void;
  setWindowTitle?(text: string): void;
  onWindowClose?(callback: () => void): void;
}

export interface CloudKeyValueStore {
  get(key: string): Promise<unknown>;
  set(key: string, value: unknown, options?: number | { disableSharing?: boolean }): Promise<unknown>;
  del(key: string): Promise<unknown>;
}

/** Tells which pages of the app are running, in any browser. */
export interface CloudPages {
  /** Registers this page under a name until it is closed. */
  announce(session: string): void;
  running(): Promise<string[]>;
}

/** Manages the other people who have their own files on this host. */
export interface CloudPeople {
  list(): Promise<CloudPerson[]>;
  /**
   * Adds a person with a unique name. Like `readdress`, returns an address that grants access to one browser.
   */
  invite(name: string): Promise<string>;
  readdress(uuid: string): Promise<string>;
  /** Revokes a person's access immediately. Their files are kept. */
  withdraw(uuid: string): Promise<unknown>;
}

export interface CloudPerson {
  uuid: string;
  name: string;
  access: boolean;
}

/** Stores documents that several people edit at the same time. */
export interface CloudRooms {
  /** Sends a request. Errors have a message and, if the server answered, a `status`. */
  call(request: object): Promise<unknown>;
  /** Connects to all other participants of a room. */
  connect(room: string, session: string): Promise<WebSocket>;
}

/** Generates text and images. The format of the responses depends on the platform. */
export interface CloudAi {
  /** True if the service runs on this machine and needs no network. */
  isLocal?: boolean;
  /** Asks a question, optionally about an image given as a `data:` address. */
  chat?(prompt: string, image?: string): Promise<unknown>;
  txt2img?(prompt: string, options: PictureRequest): Promise<unknown>;
  /** Returns the same service with requests that the signal aborts, if it supports that. */
  until?(signal: AbortSignal): CloudAi;
}

export interface PictureRequest {
  /** The aspect ratio of the result, or the size of the input image if there is one. */
  ratio: { w: number; h: number };
  /** An image and its mask as `data:` addresses. Areas to paint are white in the mask. */
  input_images?: [picture: string, mask: string];
}

declare global {
  /** Defined by the platform, the page of the local host or the device store. */
  var cirrane: CloudSdk | undefined;
}
