import { pluralCount } from '../../base/plural-count';
import { geometricBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { ImageNode } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { imageInfo } from '../../io/pictures/image-info';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { setListContent } from '../../shell/panels/list-content';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { choices, emptyNote, iconButton } from '../../shell/ui/small-controls';
import { itemByKey } from '../../shell/ui/tab-stop';
import { findChangedLinks } from './changed-links';
import {
  type FoundLinks,
  hasLink,
  isElsewhere,
  type LinkFilter,
  type LinkStatus,
  linkStatus,
  listLinks,
} from './image-links';
import { linkFacts } from './link-facts';
import { LINK_PLACEMENTS, type LinkPlacement } from './placement';
import { editOriginal, embedImages, unembedImages } from './release-image';
import { chosenPlacement, relinkImage, updateLinks } from './replace-image';
import './links-panel.css';

interface LinksPanelOptions extends Required<Pick<LinkFilter, 'show' | 'sort'>> {
  thumbs: 'none' | 'small' | 'large';
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    linksPanel: LinksPanelOptions;
  }
}
const DEFAULTS: LinksPanelOptions = { show: 'all', sort: 'order', thumbs: 'small' };
declarePreferences({ linksPanel: DEFAULTS });

const SHOWN = {
  all: 'All',
  missing: 'Missing',
  modified: 'Modified',
  linked: 'Linked',
  embedded: 'Embedded',
};
const ORDERS = {
  order: 'Stacking Order',
  name: 'Sort by Name',
  kind: 'Sort by Kind',
  status: 'Sort by Status',
};
const STATUS_ICONS: Readonly<Record<LinkStatus, string>> = {
  missing: 'link-missing',
  modified: 'refresh-cw-2',
  linked: 'link',
  embedded: 'images',
};

/** Lists the images of the document with the state of their files, and updates them. */
export class LinksPanel extends Panel {
  /** The results of the last check. */
  private found: FoundLinks = new Map();
  private selectedId: string | null = null;
  /** The selected image that the list has last followed. */
  private followed?: string;
  private renderKey = '';
  private shownVersion: readonly unknown[] = [];

  private readonly list = buildElement('div.links-list', {
    role: 'listbox',
    tabindex: '0',
    'data-keeps-keys': '',
    'aria-label': 'Placed images',
    onkeydown: event => this.pressKey(event),
    onclick: event => this.choose(this.rowOf(event)),
    ondblclick: event => this.goTo(this.rowOf(event)),
  });
  private readonly empty = emptyNote('');
  private readonly facts = buildElement('dl.links-facts', { 'aria-label': 'Link info' });
  private readonly info = buildElement(
    'details.links-info',
    { open: true },
    buildElement('summary', 'Link Info'),
    this.facts,
  );
  private readonly relink = iconButton('link', 'Relink...', () => this.relinkTargets());
  private readonly reveal = iconButton('go-to', 'Go To Link', () => this.goTo(this.targets()[0]?.id));
  private readonly refresh = iconButton('refresh-cw-2', 'Update Link', () => this.updateTargets());
  private readonly edit = iconButton('external-link', 'Edit Original', () => this.editTarget());
  private readonly embed = iconButton('arrow-down-to-line', 'Embed Image', () => this.embedTargets());

  override build(): void {
    this.el.append(
      this.list,
      this.empty,
      this.info,
      buildElement('div.links-foot', this.relink, this.reveal, this.refresh, this.edit, this.embed),
    );
  }

  override forget({ doc }: Editor): void {
    if (!this.shownVersion.includes(doc)) return;
    this.shownVersion = [];
    this.renderKey = '';
    this.found = new Map();
    this.list.replaceChildren();
    this.facts.replaceChildren();
  }

  override update(): void {
    const { editor } = this;
    const images = editor ? this.listed(editor.doc) : [];
    this.followSelection();
    if (!images.some(({ id }) => id === this.selectedId)) this.selectedId = images[0]?.id ?? null;

    const all = this.options.show === 'all';
    this.empty.textContent = all ? 'No placed images.' : 'No images match the Show filter.';
    this.empty.hidden = images.length > 0;
    this.list.hidden = this.info.hidden = !images.length;
    const targets = this.targets();
    this.relink.disabled = this.reveal.disabled = this.edit.disabled = !targets.length;
    this.refresh.disabled = !targets.some(hasLink);
    this.embed.disabled = !targets.some(node => this.canEmbed(node));
    if (editor) this.render(editor.doc, images);
  }

  private get options(): LinksPanelOptions {
    return { ...DEFAULTS, ...this.app.prefs.get('linksPanel') };
  }

  private listed(doc: DocumentView): ImageNode[] {
    const { show, sort } = this.options;
    return listLinks(doc, { show, sort, found: this.found });
  }

  /** Highlights an image in the list when it is selected on the canvas. */
  private followSelection(): void {
    const [image, ...others] = this.selectedImages();
    if (!image || others.length || image.id === this.followed) return;
    this.selectedId = this.followed = image.id;
  }

  private selectedImages(): ImageNode[] {
    const { editor } = this;
    return editor ? editor.selectedNodes().filter(node => node.type === 'image') : [];
  }

  /**
   * Returns the images for buttons and menu: the selected ones if there are several, else the one highlighted
   * in the list.
   */
  private targets(): ImageNode[] {
    const selected = this.selectedImages();
    if (selected.length > 1) return selected;
    const chosen = this.editor?.doc.get(this.selectedId ?? '');
    return chosen?.type === 'image' ? [chosen] : selected;
  }

  private canEmbed(node: ImageNode): boolean {
    return hasLink(node) || (!!this.editor && isElsewhere(this.editor.doc, node));
  }

  /* --- the list --- */

  private render(doc: DocumentView, images: readonly ImageNode[]): void {
    const { thumbs } = this.options;
    const parts = images.map(({ id, asset, transform, link }) => [id, asset, ...transform, !!link].join());
    const key = [...parts, this.selectedId, thumbs].join('|');
    const version = [doc, doc.nodesVersion];
    if (key === this.renderKey && version.every((part, i) => part === this.shownVersion[i])) return;
    this.renderKey = key;
    this.shownVersion = version;
    setListContent(
      this.list,
      images.map(node => this.row(doc, node, thumbs)),
    );
    const chosen = this.list.querySelector('[aria-selected=true]');
    if (chosen) this.list.setAttribute('aria-activedescendant', chosen.id);
    else this.list.removeAttribute('aria-activedescendant');
    chosen?.scrollIntoView({ block: 'nearest' });
    const image = images.find(({ id }) => id === this.selectedId);
    this.facts.replaceChildren(...(image ? this.factRows(doc, image) : []));
  }

  private row(doc: DocumentView, node: ImageNode, thumbs: LinksPanelOptions['thumbs']): HTMLElement {
    const { name, location, missing } = imageInfo(doc, node);
    const status = linkStatus(doc, node, this.found);
    const told = {
      missing: missing ? 'Missing image data' : 'Linked file not found',
      modified: 'Linked file changed',
      linked: `Linked to ${location && this.placeOf(location)}`,
      embedded: 'Embedded',
    }[status];
    const src = doc.assets.get(node.asset)?.data ?? '';
    const isPicture = !missing && /^(?:data:image\/|https:|blob:)/i.test(src);
    const thumb = isPicture
      ? buildElement('img', { src, alt: '', loading: 'lazy', decoding: 'async', crossorigin: 'anonymous' })
      : icon('image');
    return buildElement(
      `div.links-row.${thumbs}`,
      {
        id: `link-row-${node.id}`,
        role: 'option',
        'data-id': node.id,
        'aria-selected': String(node.id === this.selectedId),
      },
      thumbs !== 'none' && buildElement('span.links-thumb', thumb),
      buildElement('span.links-name', name),
      buildElement(
        'span.links-status',
        { role: 'img', 'aria-label': told, 'data-tip': told, 'data-status': status },
        icon(STATUS_ICONS[status], 14),
      ),
    );
  }

  private factRows(doc: DocumentView, image: ImageNode): HTMLElement[] {
    return linkFacts(doc, image, this.found, path => this.placeOf(path)).flatMap(([label, value]) => [
      buildElement('dt', label),
      buildElement('dd', value),
    ]);
  }

  /** Returns the displayed location of a cloud file, as in file dialogs. */
  private placeOf(path: string): string {
    return this.app.cirrane?.placeOf?.(path) ?? path;
  }

  private rowOf(event: Event): string | undefined {
    return (event.target as Element).closest<HTMLElement>('[data-id]')?.dataset.id;
  }

  private choose(id: string | undefined): void {
    if (!id || id === this.selectedId) return;
    this.selectedId = id;
    this.update();
  }

  private pressKey(event: KeyboardEvent): void {
    const { editor } = this;
    if (!editor || event.key === 'ArrowLeft' || event.key === 'ArrowRight') return;
    const images = this.listed(editor.doc);
    const at = images.findIndex(({ id }) => id === this.selectedId);
    const goal = itemByKey(event.key, at, images.length);
    if (goal !== null) this.choose(images[goal]?.id);
    else if (event.key === 'Enter') this.goTo(images[at]?.id);
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  /* --- what is done with pictures --- */

  private attempt(
    action: (editor: Editor, ids: string[], targets: ImageNode[]) => unknown,
  ): Promise<unknown> | undefined {
    const { editor } = this;
    const targets = this.targets();
    if (!editor || !targets.length) return undefined;
    const ids = targets.map(({ id }) => id);
    return this.app.commands.attempt(() => action(editor, ids, targets)).then(() => this.update());
  }

  private goTo(id: string | undefined): void {
    const { editor, app } = this;
    if (!editor || !id) return;
    if (!revealNode(editor, id)) app.notify('This image is in a symbol. Edit the symbol to see it.');
  }

  private relinkTargets() {
    return this.attempt(async (editor, ids) => {
      if (await relinkImage(this.app, editor, ids)) this.notChanged(ids);
    });
  }

  private updateTargets() {
    return this.attempt(async (editor, ids) => {
      const count = await updateLinks(this.app, editor, ids);
      if (count) {
        this.notChanged(ids);
        this.app.notify(`Updated ${pluralCount(count, 'link')}.`, { polite: true });
      } else this.app.notify('Only images placed from Cirrane can be updated.');
    });
  }

  private editTarget() {
    return this.attempt((editor, [id]) => editOriginal(this.app, editor, id));
  }

  private embedTargets() {
    return this.attempt((editor, ids) => embedImages(editor, ids));
  }

  private notChanged(ids: readonly string[]): void {
    this.found = new Map([...this.found].filter(([id]) => !ids.includes(id)));
    this.renderKey = '';
  }

  /** Checks which linked files have changed or are missing. */
  private async checkModified(): Promise<void> {
    const { app, editor } = this;
    if (!editor || !app.cirrane?.fs) return;
    const found = await findChangedLinks(app, editor);
    if (app.editor !== editor) return;
    this.found = found;
    this.renderKey = '';
    this.update();
    const tell = (state: 'modified' | 'missing', one: string, several: string) => {
      const count = [...found.values()].filter(each => each === state).length;
      return count ? [count === 1 ? `1 linked file ${one}.` : `${count} linked files ${several}.`] : [];
    };
    const told = [
      ...tell('modified', 'has changed', 'have changed'),
      ...tell('missing', 'was not found', 'were not found'),
    ];
    app.notify(told.join(' ') || 'All linked files are up to date.');
  }

  /* --- menu and dialogs --- */

  override menu(): MenuSpec[] {
    const { app, editor, options } = this;
    const targets = this.targets();
    const any = targets.length > 0;
    const item = (label: string, enabled: boolean, run: () => unknown): MenuSpec => ({ label, enabled, run });
    const choose = (key: 'show' | 'sort', labels: Readonly<Record<string, string>>, before = '') =>
      Object.entries(labels).map(
        ([value, label]): MenuSpec => ({
          label: `${before}${label}`,
          checked: options[key] === value,
          choice: true,
          run: () => this.setOptions({ [key]: value }),
        }),
      );
    return [
      item('Relink...', any, () => this.relinkTargets()),
      item('Go To Link', any, () => this.goTo(targets[0].id)),
      item('Update Link', targets.some(hasLink), () => this.updateTargets()),
      item('Edit Original', any, () => this.editTarget()),
      '-',
      item('Placement Options...', true, () => this.askPlacement()),
      '-',
      item(
        targets.length > 1 ? 'Embed Images' : 'Embed Image',
        targets.some(node => this.canEmbed(node)),
        () => this.embedTargets(),
      ),
      item(
        'Unembed...',
        targets.some(node => !this.canEmbed(node)),
        () => this.attempt((of, ids) => unembedImages(app, of, ids)),
      ),
      '-',
      item('Link Information...', any, () => this.showFacts(targets[0])),
      '-',
      { label: 'Show', submenu: choose('show', SHOWN, 'Show ') },
      { label: 'Sort', submenu: choose('sort', ORDERS) },
      '-',
      item(
        'Check for Modified Links',
        !!app.cirrane?.fs && !!editor && listLinks(editor.doc).some(({ link }) => link?.path),
        () => this.checkModified(),
      ),
      item('Panel Options...', true, () => this.askOptions()),
    ];
  }

  private setOptions(changed: Partial<LinksPanelOptions>): void {
    this.app.prefs.set('linksPanel', { ...this.options, ...changed });
    this.renderKey = '';
    this.update();
  }

  private async askPlacement(): Promise<void> {
    const answer = await this.app.dialogs.form<{ placement: LinkPlacement }>({
      title: 'Placement Options',
      description: 'How a relinked or updated image takes the place of the old one.',
      fields: [
        {
          key: 'placement',
          label: 'Preserve',
          type: 'radio',
          value: chosenPlacement(this.app),
          options: choices(LINK_PLACEMENTS),
        },
      ],
    });
    if (answer) this.app.prefs.set('linkPlacement', answer.placement);
  }

  private async askOptions(): Promise<void> {
    const answer = await this.app.dialogs.form<Pick<LinksPanelOptions, 'thumbs'>>({
      title: 'Links Panel Options',
      fields: [
        {
          key: 'thumbs',
          label: 'Thumbnails',
          type: 'radio',
          value: this.options.thumbs,
          options: choices({ none: 'None', small: 'Small', large: 'Large' }),
        },
      ],
    });
    if (answer) this.setOptions({ thumbs: answer.thumbs });
  }

  private showFacts(image: ImageNode): Promise<unknown> {
    return this.app.dialogs.open({
      title: 'Link Information',
      body: buildElement('dl.links-facts', this.factRows(this.editor!.doc, image)),
      buttons: [{ label: 'OK', primary: true }],
    });
  }
}

/** Selects an object and centers it in the view. Returns false if it isn't on any layer. */
function revealNode(editor: Editor, id: string): boolean {
  const { doc, view } = editor;
  if (!doc.layerOf(id)) return false;
  editor.select([id]);
  const bounds = geometricBounds(doc, doc.get(id));
  if (bounds) view.centerOn(bounds.x + bounds.w / 2, bounds.y + bounds.h / 2);
  editor.viewChanged();
  return true;
}
