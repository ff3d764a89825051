/**
 * The cloud desktop's client object, and what the local host and the device store offer in its place. Whoever
 * calls a member that may be absent tests for it first.
 */
export interface CloudSdk {
  /** `app` inside the desktop, `web` elsewhere. */
  env?: string;
  /** True for the device store. */
  offline?: boolean;
  authToken?: string;
  auth: CloudAuth;
  fs: CloudFileSystem;
  perms?: CloudPermissions;
  ui?: CloudInterface;
  kv?: CloudKeyValueStore;
  pages?: CloudPages;
  /** Only for who says who else comes in. */
  people?: CloudPeople;
  rooms?: CloudRooms;
  /** A picture of the open web, by an `https:` address. */
  fetchPicture?(address: string): Promise<Blob>;
  /** Opens one of the user's files in another program of the desktop, or fails. */
  launchApp?(name: string, options: { file: string }): Promise<unknown>;
  ai?: CloudAi;
  /** Where a path lies for the user, as on the disk. */
  placeOf?(path: string): string;
  workers?: CloudWorkers;
  peer?: CloudPeers;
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
  /** Seconds when below 10^12, else milliseconds. */
  modified?: number;
  size?: number;
  read?(): Promise<Blob>;
}

export interface CloudWriteOptions {
  /** False when the name must be free: fail with the code `changed` when it is taken. */
  overwrite?: boolean;
  /** Choose a free name instead of failing. */
  dedupeName?: boolean;
  createMissingParents?: boolean;
  /** Fail with the code `changed` when the file was written at another time than this, in milliseconds since 1970. */
  unchangedSince?: number;
}

/** Paths are absolute, or relative to the program's own folder. Failures carry `code`, `status`, `name`, `message`. */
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

/** A picker's answer may carry a second promise that settles with nothing when the user cancels. */
export type PickerResult<T> = Promise<T> & { orCancelled?: Promise<T | undefined> };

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

/** Which pages of the program run, in whichever browser. */
export interface CloudPages {
  /** Counts this page as running under a name until it is gone. */
  announce(session: string): void;
  running(): Promise<string[]>;
}

/** The others who have files of their own where this user's are kept. */
export interface CloudPeople {
  list(): Promise<CloudPerson[]>;
  /** Adds somebody by a name that nobody else has; like `readdress`, it answers an address that lets one browser in. */
  invite(name: string): Promise<string>;
  readdress(uuid: string): Promise<string>;
  /** Takes somebody's access back at once; their files stay. */
  withdraw(uuid: string): Promise<unknown>;
}

export interface CloudPerson {
  uuid: string;
  name: string;
  access: boolean;
}

/** Where documents are kept that several people edit at once. */
export interface CloudRooms {
  /** Asks for one operation; fails with a message and, if there was an answer, its `status`. */
  call(request: object): Promise<unknown>;
  /** Opens a line to everybody else in a room. */
  connect(room: string, session: string): Promise<WebSocket>;
}

/** Has texts written and pictures made. The forms of its answers differ between platforms. */
export interface CloudAi {
  /** It answers on this machine, with no need of a network. */
  isLocal?: boolean;
  /** Asks a question, about a picture if one is given as a `data:` address. */
  chat?(prompt: string, image?: string): Promise<unknown>;
  txt2img?(prompt: string, options: PictureRequest): Promise<unknown>;
  /** The same service for requests that end with a signal, where it can end them. */
  until?(signal: AbortSignal): CloudAi;
}

export interface PictureRequest {
  /** How long the sides are to each other; with pictures to go by, the size of those. */
  ratio: { w: number; h: number };
  /** A picture and its mask, which is white where something is to be painted; both as `data:` addresses. */
  input_images?: [picture: string, mask: string];
}

export interface CloudWorkers {
  create(name: string, scriptPath: string): Promise<{ url?: string }>;
  exec(address: string, request: RequestInit): Promise<Response>;
}

export interface CloudPeers {
  serve(): Promise<unknown>;
  connect(inviteCode: string): Promise<unknown>;
}

declare global {
  /** Defined by the platform, by the local host's page or by the device store. */
  var cirrane: CloudSdk | undefined;
}
