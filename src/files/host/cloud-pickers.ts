import { formatBytes } from '../../base/format-bytes';
import type { CloudFileSystem, CloudItem } from '../../shell/app/cloud-sdk';
import { buildElement } from '../../shell/ui/build-element';
import type { DialogButton } from '../../shell/ui/dialog-types';
import { showDialog } from '../../shell/ui/dialogs';
import { icon } from '../../shell/ui/icons';
import { emptyNote, iconButton } from '../../shell/ui/small-controls';
import { fileExtension, joinPath, parentPath, safeFileName, withExtension } from '../format/file-names';
import { relativeTime } from '../relative-time';
import { mayReplace } from '../replace-dialog';
import { toMilliseconds } from '../store/storage-backend';
import { classifyStorageError } from '../store/storage-errors';
import './cloud-pickers.css';

/** The folder in which the next picker opens. */
let lastFolder = '';

/** What the pickers need to know about the user's cloud. */
export interface BrowsedCloud {
  fs: CloudFileSystem;
  /** The path of the top folder. */
  home: string;
  /** Returns the path on the host's disk. */
  placeOf(path: string): string;
}

interface FolderBrowser {
  el: HTMLElement;
  readonly folder: string;
  readonly chosen: CloudItem[];
}

interface BrowserOptions {
  /** Extensions of the files to show. Without it, only folders are shown. */
  accept?: readonly string[] | null;
  multiple?: boolean;
  /** Allows creating folders. */
  writes?: boolean;
  /** Called when a file is clicked. `final` means a double click. */
  onChoose?(file: CloudItem, final: boolean): void;
}

/** Lets the user choose files. Returns undefined if the picker is canceled. */
export async function pickCloudFiles(
  cloud: BrowsedCloud,
  { multiple = false, accept }: { multiple?: boolean; accept?: string[] } = {},
): Promise<CloudItem | CloudItem[] | undefined> {
  let open = (_: CloudItem[]) => {};
  const browser = await browseFolders(cloud, {
    // Files without an extension are recognized by their content.
    accept: accept ? [...accept, ''] : [],
    multiple,
    onChoose: (file, final) => final && open([file]),
  });
  const files = (await showDialog({
    title: 'Open',
    body: browser.el,
    className: 'wide',
    initialFocus: () => firstFile(browser.el),
    buttons: [
      { label: 'Cancel' },
      {
        label: 'Open',
        primary: true,
        value: () => browser.chosen,
        validate: () => browser.chosen.length > 0,
      },
    ],
    onOpen: ({ close }) => {
      open = close;
    },
  })) as CloudItem[] | undefined;
  return multiple ? files : files?.[0];
}

/** Lets the user choose a folder and a name, and saves the file there. */
export async function saveCloudFile(
  cloud: BrowsedCloud,
  data: Blob,
  suggestedName: string,
): Promise<CloudItem | undefined> {
  const name = buildElement('input.text-field', {
    type: 'text',
    value: suggestedName,
    'aria-label': 'File name',
    spellcheck: false,
  });
  const { fs } = cloud;
  const extension = fileExtension(suggestedName);
  const browser = await browseFolders(cloud, {
    accept: [extension],
    writes: true,
    onChoose: file => {
      name.value = file.name;
    },
  });
  // Without its extension, the file would be missing in all lists.
  const fileName = () => (extension ? withExtension(name.value, extension) : safeFileName(name.value));
  const target = () => joinPath(browser.folder, fileName());
  let overwrite = false;
  const mayWrite = async () => {
    // If the check fails, writing will fail as well and report the reason.
    const answer = !!name.value.trim() && (await mayReplace(fs, target()).catch(() => 'free'));
    overwrite = answer === 'replace';
    return !!answer;
  };
  const path = await choose('Save', 'Save', buildElement('div.cloud-save', name, browser.el), {
    value: target,
    validate: mayWrite,
  });
  return path ? fs.write(path as string, data, { overwrite, createMissingParents: true }) : undefined;
}

export async function pickCloudFolder(cloud: BrowsedCloud): Promise<CloudItem | undefined> {
  const browser = await browseFolders(cloud, { writes: true });
  const path = await choose('Choose Folder', 'Choose', browser.el, { value: () => browser.folder });
  return path ? cloud.fs.stat(path as string) : undefined;
}

function choose(
  title: string,
  label: string,
  body: HTMLElement,
  button: Partial<DialogButton>,
): Promise<unknown> {
  const buttons = [{ label: 'Cancel' }, { label, primary: true, ...button }];
  return showDialog({ title, body, className: 'wide', buttons });
}

/** Shows one folder at a time with its subfolders and the matching files. */
async function browseFolders(
  { fs, home, placeOf }: BrowsedCloud,
  { accept = null, multiple = false, writes = false, onChoose }: BrowserOptions,
): Promise<FolderBrowser> {
  let shown: CloudItem[] = [];
  let chosen: CloudItem[] = [];
  /** Start of a range selection. */
  let first: CloudItem | null = null;
  const place = buildElement('span.cloud-place');
  const up = iconButton('chevron-up', 'Up One Folder', () => show(parentPath(lastFolder)));
  const addFolder = async () => {
    const made = await makeFolder(fs, lastFolder);
    if (made) await show(made);
  };
  const add = writes && buildElement('button.btn', { type: 'button', onclick: addFolder }, 'New Folder...');
  const list = buildElement('div.cloud-list', { role: 'group', 'aria-label': 'Files and folders' });
  const mark = () => {
    for (const row of list.querySelectorAll<HTMLElement>('[aria-pressed]'))
      row.ariaPressed = String(chosen.some(file => file.path === row.dataset.path));
  };

  const rowOf = (item: CloudItem) => {
    const details = item.is_dir
      ? ''
      : `${relativeTime(toMilliseconds(item.modified))} · ${formatBytes(item.size ?? 0)}`;
    const click = (event: MouseEvent) => {
      if (item.is_dir) return show(item.path!);
      const range = multiple && event.shiftKey && first ? filesBetween(shown, first, item) : null;
      chosen = range ?? (multiple && addsToChoice(event) ? toggled(chosen, item) : [item]);
      if (!range) first = item;
      mark();
      onChoose?.(item, false);
    };
    return buildElement(
      'button.cloud-item',
      {
        type: 'button',
        dataset: { path: item.path! },
        'aria-pressed': item.is_dir ? null : 'false',
        onclick: click,
        ondblclick: () => !item.is_dir && onChoose?.(item, true),
        onkeydown: event => {
          if (event.key !== 'Enter' || item.is_dir) return;
          event.preventDefault();
          onChoose?.(item, true);
        },
      },
      icon(item.is_dir ? 'folder-open' : 'file-image', 18),
      buildElement('span.cloud-name', item.name),
      buildElement('span.cloud-details', details),
    );
  };
  const fits = (item: CloudItem) =>
    item.is_dir || (accept && (!accept.length || accept.includes(fileExtension(item.name))));

  const show = async (folder: string) => {
    let items: CloudItem[] = [];
    let note = 'Nothing here.';
    try {
      const all = (await fs.readdir(folder)).filter(({ name }) => !name.startsWith('.'));
      items = all.filter(fits);
      if (all.length) note = accept ? 'No files of this kind here.' : 'No folders here.';
    } catch (error) {
      note = classifyStorageError(error).message;
    }
    lastFolder = folder;
    shown = items;
    chosen = [];
    first = null;
    place.textContent = place.title = placeOf(folder);
    up.disabled = folder === home;
    items.sort((a, b) => Number(b.is_dir) - Number(a.is_dir) || a.name.localeCompare(b.name));
    const hadFocus = list.contains(document.activeElement);
    list.replaceChildren(...(items.length ? items.map(rowOf) : [emptyNote(note)]));
    // Keeps the focus in the list for keyboard users.
    if (hadFocus) (firstFile(list) ?? up).focus();
  };
  const documents = joinPath(home, 'Documents/Tessary');
  const exists = await fs.stat(lastFolder || documents).catch(() => null);
  await show(exists?.path ?? joinPath(home, 'Documents'));
  return {
    el: buildElement('div.cloud-browser', buildElement('div.cloud-bar', up, place, add), list),
    get folder() {
      return lastFolder;
    },
    get chosen() {
      return chosen;
    },
  };
}

/**
 * Whether a click adds to the selection. A mouse click does so only with a modifier key; touch and the space
 * bar always do.
 */
function addsToChoice(event: MouseEvent): boolean {
  // Some browsers don't report the pointer type. Clicks by keyboard have a `detail` of 0.
  const { pointerType = event.detail ? 'mouse' : '' } = event as Partial<PointerEvent>;
  return event.ctrlKey || event.metaKey || pointerType !== 'mouse';
}

const toggled = (chosen: readonly CloudItem[], file: CloudItem): CloudItem[] =>
  chosen.includes(file) ? chosen.filter(each => each !== file) : [...chosen, file];

/** Returns all files between two, including both. */
function filesBetween(items: readonly CloudItem[], first: CloudItem, last: CloudItem): CloudItem[] {
  const [from, to] = [items.indexOf(first), items.indexOf(last)].sort((a, b) => a - b);
  return items.slice(from, to + 1).filter(item => !item.is_dir);
}

/** The row of the first file, or of the first folder if there are no files. */
const firstFile = (list: HTMLElement) =>
  list.querySelector<HTMLElement>('[aria-pressed]') ?? list.querySelector<HTMLElement>('.cloud-item');

/** Asks for a name and creates a folder. Returns its path, or undefined if the user cancels. */
async function makeFolder(fs: CloudFileSystem, parent: string): Promise<string | undefined> {
  const name = buildElement('input.text-field', { type: 'text', 'aria-label': 'Folder name' });
  const error = buildElement('p.form-error', { role: 'alert' });
  let made: CloudItem | undefined;
  const validate = async () => {
    try {
      made = await fs.mkdir(joinPath(parent, safeFileName(name.value)));
      return true;
    } catch (failure) {
      error.textContent = classifyStorageError(failure).message;
      return false;
    }
  };
  await showDialog({
    title: 'New Folder',
    body: buildElement('div', name, error),
    buttons: [{ label: 'Cancel' }, { label: 'Create', primary: true, validate }],
  });
  return made?.path;
}
