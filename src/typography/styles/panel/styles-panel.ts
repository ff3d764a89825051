import { loadOnce } from '../../../base/load-once';
import { pluralCount } from '../../../base/plural-count';
import type { Document } from '../../../core/document/document';
import { declarePreferences } from '../../../core/document/preferences';
import type { TextStyle } from '../../../core/document/text-types';
import { loadFontFace } from '../../../engines/type/fonts/load-fonts';
import { MIXED } from '../../../engines/type/layout/styled-ranges';
import { pickWithInput } from '../../../files/pick-files';
import type { MenuSpec } from '../../../shell/commands/menu-types';
import { Panel } from '../../../shell/panels/panel';
import { buildElement } from '../../../shell/ui/build-element';
import { iconButton } from '../../../shell/ui/small-controls';
import { applyTextStyle, clearStyleOverrides } from '../apply-style';
import { duplicateStyle, newTextStyle, redefineStyle, sortTextStyles } from '../edit-styles';
import { loadStylesFrom } from '../load-styles';
import { type StyleState, styleState, unusedStyles } from '../style-state';
import {
  documentStyles,
  findStyle,
  NORMAL,
  resolveCharStyle,
  resolveParaStyle,
  STYLE_KINDS,
  type StyleKind,
  type StyleLists,
} from '../text-styles';
import { deleteWithQuestion } from './delete-styles-dialog';
import { StyleRows } from './style-rows';
import '../../controls/type-icons';
import './styles-panel.css';

const reading = loadOnce(() => import('../../../files/format/read-document'));

declare module '../../../core/document/preferences' {
  interface PreferenceValues {
    /** The row height. Large rows preview the styles. */
    stylesRows: 'small' | 'large';
  }
}
declarePreferences({ stylesRows: 'small' });

const NO_STATE: StyleState = { id: null, override: false, mode: 'none' };

/** Lists the styles of a kind. A click applies one to the targeted text. */
abstract class StylesPanel extends Panel {
  protected abstract readonly kind: StyleKind;
  private rows!: StyleRows;
  /** The styles that buttons apply to. If empty, they apply to the focused style. */
  private selected: ReadonlySet<string> = new Set();
  private focused = NORMAL;
  private state = NO_STATE;
  private shownKey: readonly unknown[] = [];
  private readonly note = buildElement('p.panel-note', { role: 'status' });
  private readonly clear = iconButton('clear-overrides', 'Clear Overrides', () => this.clearOverrides());
  private readonly redefineButton = iconButton('refresh-cw', '', () => this.redefine());
  private readonly remove = iconButton('trash', '', () => this.deleteSelected());

  override build(): void {
    const { title, one } = STYLE_KINDS[this.kind];
    this.rows = new StyleRows(title, {
      press: (id, event) => this.press(id, event),
      apply: (id, options) => this.apply(id, options),
      focus: (id, { add }) => {
        const from = this.focused;
        this.focused = id;
        if (add) this.select([from, ...this.selected, id]);
        else this.showButtons();
      },
      openOptions: id => this.openOptions(id),
      remove: () => this.deleteSelected(),
    });
    nameButton(this.redefineButton, `Redefine ${one}`);
    nameButton(this.remove, `Delete ${one}`);
    const create = iconButton('plus', 'Create New Style (Alt-click for options)', event =>
      this.create(event.altKey),
    );
    const foot = buildElement('div.text-styles-foot', this.clear, this.redefineButton, create, this.remove);
    this.el.append(this.rows.el, this.note, foot);
  }

  override forget(): void {
    this.shownKey = [];
  }

  override update(): void {
    const { app, editor, kind } = this;
    this.el.inert = !this.canEdit;
    if (!editor) {
      this.shownKey = [];
      this.rows.showNothing('No document');
      return;
    }
    const before = this.state.id;
    this.state = styleState(app, kind);
    const { id, override, mode } = this.state;
    if (id && id !== before && id !== MIXED && !this.selected.size) this.focused = id;
    const large = app.prefs.get('stylesRows') === 'large';
    const lists = documentStyles(editor.doc);
    const key = [editor, lists, id, override, mode, this.selected, large];
    if (key.every((part, i) => part === this.shownKey[i])) return;
    this.shownKey = key;
    this.render(lists, large);
  }

  override menu(): MenuSpec[] {
    const { app, kind, focused, editor } = this;
    const { one, title } = STYLE_KINDS[kind];
    const open = !!editor;
    const onText = this.isOnText;
    const { override, id } = this.state;
    const large = app.prefs.get('stylesRows') === 'large';
    return [
      { label: `New ${one}...`, enabled: open, run: () => this.create(true) },
      { label: `Duplicate ${one}`, enabled: open, run: () => duplicateStyle(app, kind, focused) },
      { label: `Delete ${one}`, enabled: this.deletable.length > 0, run: () => this.deleteSelected() },
      '-',
      { label: 'Redefine Style', enabled: onText && override && id !== MIXED, run: () => this.redefine() },
      { label: 'Clear Overrides', enabled: onText && override, run: () => this.clearOverrides() },
      {
        label: `Apply ${one} Clearing Overrides`,
        enabled: onText,
        run: () => this.apply(focused, { clear: true }),
      },
      { label: `${one} Options...`, enabled: open, run: () => this.openOptions(focused) },
      '-',
      { label: 'Select All Unused', enabled: open, run: () => this.selectUnused() },
      { label: 'Sort by Name', enabled: open, run: () => sortTextStyles(app, kind) },
      '-',
      { label: `Load ${title}`, submenu: this.sources() },
      '-',
      { label: 'Small List Rows', choice: true, checked: !large, run: () => this.setRows('small') },
      { label: 'Large List Rows', choice: true, checked: large, run: () => this.setRows('large') },
    ];
  }

  private get isOnText(): boolean {
    return this.state.mode === 'session' || this.state.mode === 'objects';
  }

  private get deletable(): string[] {
    if (!this.editor) return [];
    return (this.selected.size ? [...this.selected] : [this.focused]).filter(id => id !== NORMAL);
  }

  /** Without a selection, the style of the targeted text is highlighted. */
  private get shownAsChosen(): string[] {
    const { id } = this.state;
    return id && id !== MIXED ? [id] : [];
  }

  private render(lists: StyleLists, large: boolean): void {
    const { kind, rows, state } = this;
    const list = lists[kind];
    const isThere = (id: string) => !!findStyle(list, id);
    if (![...this.selected].every(isThere)) this.selected = new Set([...this.selected].filter(isThere));
    if (!isThere(this.focused)) this.focused = state.id && state.id !== MIXED ? state.id : NORMAL;
    const look = ({ id }: TextStyle) => {
      const attrs = kind === 'char' ? resolveCharStyle(list, id) : resolveParaStyle(list, id);
      if (attrs.fontFamily) void loadFontFace(attrs.fontFamily, attrs.fontWeight, attrs.fontStyle);
      return attrs;
    };
    rows.show(list, {
      current: state.id,
      override: state.override,
      selected: this.selected,
      focused: this.focused,
      sampleOf: large ? look : null,
    });
    this.showButtons();
    const notes = { defaults: 'Choose a style for new type.', none: '', session: '', objects: '' };
    this.note.textContent = state.id === MIXED ? 'The selection uses several styles.' : notes[state.mode];
  }

  private showButtons(): void {
    const { id, override } = this.state;
    this.clear.disabled = !(this.isOnText && override);
    this.redefineButton.disabled = this.clear.disabled || id === MIXED;
    this.remove.disabled = !this.deletable.length;
  }

  private select(ids: Iterable<string>): void {
    this.selected = new Set(ids);
    this.update();
  }

  /**
   * A click applies the style, a double-click edits it. With a modifier key, a click only selects, and
   * keyboard input then stays in the list.
   */
  private press(id: string, { shiftKey, ctrlKey, metaKey, altKey, detail }: MouseEvent): void {
    const adds = shiftKey || ctrlKey || metaKey;
    this.rows.el.toggleAttribute('data-keeps-keys', adds);
    const from = this.focused;
    this.focused = id;
    if (!adds) {
      this.selected = new Set();
      if (detail === 1) this.apply(id, { clear: altKey });
      else if (detail === 2) this.openOptions(id);
      return;
    }
    const picked = new Set(this.selected.size ? this.selected : this.shownAsChosen);
    if (shiftKey) for (const each of this.rows.range(from, id)) picked.add(each);
    else if (!picked.delete(id)) picked.add(id);
    this.select(picked);
    this.rows.focus(id);
  }

  private apply(id: string, { clear }: { clear: boolean }): void {
    applyTextStyle(this.app, this.kind, id, { clear });
    this.update();
  }

  private clearOverrides(): void {
    clearStyleOverrides(this.app, this.kind);
    this.update();
  }

  private redefine(): void {
    if (!redefineStyle(this.app, this.kind)) this.app.notify('The selection already matches its style.');
    this.update();
  }

  private create(withOptions: boolean): void {
    const { app, kind } = this;
    if (withOptions)
      void this.app.commands.attempt(async () => (await optionsDialog()).newStyleWithOptions(app, kind));
    else newTextStyle(app, kind);
    this.update();
  }

  private openOptions(id: string): void {
    const { app, kind } = this;
    void app.commands.attempt(async () => (await optionsDialog()).styleOptionsDialog(app, kind, id));
  }

  private async deleteSelected(): Promise<void> {
    const ids = this.deletable;
    if (ids.length && (await deleteWithQuestion(this.app, this.kind, ids))) this.select([]);
  }

  private selectUnused(): void {
    const unused = unusedStyles(this.editor!.doc, this.kind);
    this.select(unused);
    const count = `${pluralCount(unused.length, 'unused style')} selected.`;
    this.app.notify(unused.length ? count : 'Every style is in use.', { polite: unused.length > 0 });
  }

  private setRows(size: 'small' | 'large'): void {
    this.app.prefs.set('stylesRows', size);
    this.update();
  }

  /** Returns menu items for the other open documents and for a file. */
  private sources(): MenuSpec[] {
    const others = this.app.editors.filter(({ doc }) => doc !== this.editor?.doc);
    const open = others.map(({ doc, name }) => ({
      label: name || doc.root.name || 'Untitled',
      run: () => this.loadFrom(doc, name || 'the document'),
    }));
    const file = { label: 'From a File...', run: () => this.loadFromFile() };
    return open.length ? [...open, '-', file] : [file];
  }

  private loadFrom(doc: Document, source: string): void {
    const { app, kind } = this;
    const { title } = STYLE_KINDS[kind];
    const loaded = loadStylesFrom(app, kind, documentStyles(doc), doc);
    if (!loaded) return;
    const { added, replaced } = loaded;
    const parts = [added && `${added} added`, replaced && `${replaced} redefined`].filter(Boolean).join(', ');
    const message = parts
      ? `${title} from ${source}: ${parts}.`
      : `${source} has no ${title.toLowerCase()} to load.`;
    app.notify(message, { polite: !!parts });
    this.update();
  }

  private async loadFromFile(): Promise<void> {
    const accept = '.tessary,application/octet-stream,application/json';
    const [file] = await pickWithInput(accept, { multiple: false });
    if (!file) return;
    try {
      const { parseDocument } = await reading();
      const { doc } = await parseDocument(file);
      this.loadFrom(doc, file.name);
    } catch (error) {
      const { message } = error as Error;
      this.app.notify(message || 'The file could not be read.', { error: true });
    }
  }
}

export class CharacterStylesPanel extends StylesPanel {
  protected readonly kind = 'char';
}

export class ParagraphStylesPanel extends StylesPanel {
  protected readonly kind = 'para';
}

const optionsDialog = loadOnce(() => import('../options/style-options-dialog'));

function nameButton(button: HTMLButtonElement, label: string): void {
  button.ariaLabel = label;
  button.dataset.tip = label;
}
