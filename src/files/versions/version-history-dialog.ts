/*
 * Shows the saved versions of one document in a dialog, with a preview and buttons to restore,
 * copy, delete or add one. The list is loaded before the dialog opens, and every change of
 * selection or content ends in one method that redraws rows, buttons and preview together. Button
 * actions on a version work on the selected entry and run through the app's commands. Restoring
 * changes the open document as an undo step, while a copy becomes a document of its own.
 */
import { formatBytes } from '../../base/format-bytes';
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { setListContent } from '../../shell/panels/list-content';
import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import { icon } from '../../shell/ui/icons';
import { smallButton } from '../../shell/ui/small-controls';
import { itemByKey } from '../../shell/ui/tab-stop';
import { documentBytesWithThumbnail } from '../document-bytes';
import { stripKnownExtension } from '../format/file-names';
import { lastingBackends } from '../lasting-backends';
import { relativeTime } from '../relative-time';
import { versionKey } from './version-key';
import type { VersionEntry, VersionStore } from './version-store';
import './version-history-dialog.css';

const NONE = 'No versions yet. A version is kept every time you save.';
const NOT_LASTING = ' This browser stores nothing, so versions last until this window closes.';

/** Shows the saved versions of the active document, which can be restored or opened as copies. */
export async function openVersionHistory(app: App, versions: VersionStore): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const dialog = new VersionHistory(app, editor, versions);
  await dialog.load();
  await showDialog({
    title: `Version History: ${editor.name}`,
    className: 'wide',
    body: dialog.el,
    buttons: [{ label: 'Close' }],
    // The list has tabIndex 0 with rows and -1 without, so an empty list isn't offered as the
    // initial focus. This needs the entries to be loaded by now.
    initialFocus: () => (dialog.list.tabIndex ? null : dialog.list),
    onOpen: ({ close }) => {
      dialog.close = close;
    },
  });
}

/** Replaces the document's state with another one in one undo step. The name stays. */
function restoreVersion(editor: Editor, version: Document): void {
  const { doc } = editor;
  const { nodes, assets } = version.snapshot();
  // The version's root carries the name it had when it was saved. Replacing it before the state is
  // restored keeps the present one: a version saved as "Plan" comes back into "Today" as "Today".
  nodes.set('root', { ...version.root, name: doc.root.name });
  doc.transact('Restore Version', () => {
    doc.restoreSnapshot({ nodes, assets });
    editor.select([]);
  });
  // The version may have fewer artboards. With index 4 active and two artboards left, this gives
  // 1.
  editor.activeArtboard = Math.min(editor.activeArtboard, doc.artboards.length - 1);
}

class VersionHistory {
  close = (): void => {};
  readonly list = buildElement('div.version-list', {
    role: 'listbox',
    tabindex: '0',
    'aria-label': 'Versions',
    // A null result leaves the key to its default effect. Otherwise the selection moves at once,
    // and the preview with it.
    onkeydown: event => {
      const to = itemByKey(event.key, this.entries.indexOf(this.chosen!), this.entries.length);
      if (to === null || !this.chosen) return;
      event.preventDefault();
      this.choose(this.entries[to]);
    },
  });
  private readonly preview = buildElement('div.version-preview');
  private readonly drop = smallButton('Delete', () => this.attempt(entry => this.remove(entry)));
  private readonly copy = smallButton('Open as Copy', () => this.attempt(entry => this.openCopy(entry)));
  private readonly restore = buildElement(
    'button.btn.small.primary',
    { type: 'button', onclick: () => this.attempt(entry => this.bringBack(entry)) },
    'Restore',
  );
  /**
   * Field initializers run before the constructor's body, so the app isn't set yet at this point.
   * It is read only inside handlers, which run later.
   */
  readonly el = buildElement(
    'div.version-history',
    this.list,
    this.preview,
    buildElement(
      'div.version-buttons',
      smallButton('Save Version Now', () => this.app.commands.attempt(() => this.saveNow())),
      this.drop,
    ),
    buildElement('div.version-buttons', this.copy, this.restore),
  );
  /** Newest first. */
  private entries: VersionEntry[] = [];
  private chosen: VersionEntry | undefined;
  private readonly app: App;
  private readonly editor: Editor;
  private readonly versions: VersionStore;
  private readonly key: string;

  constructor(app: App, editor: Editor, versions: VersionStore) {
    this.app = app;
    this.editor = editor;
    this.versions = versions;
    // Computed once, so that all actions of this dialog use the same key, even if the document's
    // file or name changes meanwhile.
    this.key = versionKey(editor.file, editor.doc.name);
  }

  async load(): Promise<void> {
    this.entries = (await this.versions.list(this.key)).reverse();
    this.choose(this.entries[0]);
  }

  private choose(entry: VersionEntry | undefined): void {
    // Set before the rows are built, since each row compares its entry with this one by identity.
    this.chosen = entry;
    const rows = this.entries.map((each, i) => this.row(each, i));
    const none = NONE + (lastingBackends(this.app).length ? '' : NOT_LASTING);
    setListContent(this.list, rows, buildElement('p.panel-empty', none));
    this.list.tabIndex = rows.length ? 0 : -1;
    rows[this.entries.indexOf(entry!)]?.scrollIntoView({ block: 'nearest' });
    for (const button of [this.drop, this.copy, this.restore]) button.disabled = !entry;
    this.preview.replaceChildren(previewOf(entry));
  }

  private row(entry: VersionEntry, index: number): HTMLElement {
    const { id, label, time, size, thumb } = entry;
    // Automatic versions have an empty label, so their position decides the title.
    const title = label || (index ? 'Saved version' : 'Latest save');
    const isChosen = entry === this.chosen;
    if (isChosen) this.list.setAttribute('aria-activedescendant', id);
    return buildElement(
      'div.version-row',
      { id, role: 'option', 'aria-selected': String(isChosen), onclick: () => this.choose(entry) },
      buildElement(
        'span.version-picture',
        thumb ? buildElement('img', { src: thumb, alt: '' }) : icon('file-image', 20),
      ),
      buildElement(
        'span.version-text',
        buildElement('strong', title),
        buildElement('span', `${relativeTime(time)} · ${localTime(time)} · ${formatBytes(size)}`),
      ),
    );
  }

  private attempt(action: (entry: VersionEntry) => Promise<void>): void {
    const { chosen } = this;
    // The entry is taken at the click, so selecting another one doesn't change what a running
    // action works on.
    if (chosen) void this.app.commands.attempt(() => action(chosen));
  }

  private async bringBack(entry: VersionEntry): Promise<void> {
    // The version is read before anything changes. If it is gone, the error leaves the document as
    // it is and the dialog open.
    restoreVersion(this.editor, await this.versions.read(this.key, entry.id));
    this.app.notify('Restored the version. Undo returns to the current content.');
    this.close();
  }

  private async openCopy({ id, time }: VersionEntry): Promise<void> {
    const doc = await this.versions.read(this.key, id);
    const name = `${stripKnownExtension(this.editor.name)} (${localTime(time)})`;
    doc.nodes.set('root', { ...doc.root, name });
    this.close();
    this.app.addDocument(doc);
  }

  private async remove(entry: VersionEntry): Promise<void> {
    await this.versions.remove(this.key, entry.id);
    // Reached only when the store has removed the entry, so a failed deletion leaves its row in
    // the list.
    this.entries = this.entries.filter(each => each !== entry);
    this.choose(this.entries[0]);
  }

  private async saveNow(): Promise<void> {
    const content = await documentBytesWithThumbnail(this.editor.doc);
    await this.versions.add(this.key, content, { name: this.editor.name, label: 'Saved manually' });
    // Loads the list again rather than adding a row, since the store keeps a limited number and
    // may have dropped the oldest. With its default limit of 20, a 21st version pushes out the
    // first.
    await this.load();
  }
}

function previewOf(entry: VersionEntry | undefined): HTMLElement {
  if (!entry) return buildElement('p', 'Select a version to preview it.');
  const { thumb, time } = entry;
  if (!thumb) return buildElement('p', 'No preview for this version.');
  return buildElement('img', { src: thumb, alt: `Preview of the version from ${localTime(time)}` });
}

const localTime = (time: number): string => new Date(time).toLocaleString();
