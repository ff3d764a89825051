import { Emitter } from '../../base/emitter';
import type { Late } from '../../base/load-once';
import { type CreateOptions, Document } from '../../core/document/document';
import type { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import type { FileBinding } from '../../core/editor/editor-types';
import type { ToolEvent } from '../../core/editor/tool-event';
import { CanvasRenderer } from '../../core/render/screen/canvas-renderer';
import type { Tool, ToolClass } from '../../editing/gestures/tool';
import { CommandRegistry } from '../commands/command-registry';
import { registerCoreCommands } from '../commands/core-commands';
import { CANVAS_CONTEXT_MENU } from '../commands/menu-bar-table';
import { menuItems } from '../commands/menu-items';
import type { MenuItem, MenuSource, MenuSpec } from '../commands/menu-types';
import { contextMenu, type MenuHandle, popupMenu } from '../commands/popup-menu';
import { showShortcuts } from '../commands/shortcut-reference';
import type { PanelClass } from '../panels/panel';
import { buildElement } from '../ui/build-element';
import type {
  ConfirmOptions,
  DialogOptions,
  FormAnswer,
  FormDialogOptions,
  FormValues,
  TransformDialogOptions,
  TransformKind,
} from '../ui/dialog-types';
import { announce } from '../ui/notices/announce';
import { closePopover } from '../ui/popover';
import { renderAccount } from './account';
import { type AppChrome, buildChrome } from './chrome';
import type { CloudSdk, CloudUser } from './cloud-sdk';
import { isCompactWindow } from './compact-window';
import { describeSelection } from './describe-selection';
import { appDialogs } from './dialogs';
import { renderIsolationBar, renderTabs } from './document-tabs';
import { scheduleSelectionAnnouncement, watchEditor } from './editor-events';
import { showExpectedErrors } from './expected-errors';
import { installKeyboard } from './keyboard';
import { returnBelowPanels, revealAbovePanels } from './reveal-above-panels';
import { SELECTION_TOOLS } from './selection-tools';
import { applyTheme } from './themes';
import { type NoticeAction, showToast } from './toasts';

export interface AppEvents {
  /** The window is built; panel commands are registered on it. */
  started: undefined;
  /** All features are installed; those that an empty document doesn't need come after the first canvas. */
  complete: undefined;
  /** Start-up is over. */
  ready: undefined;
  'active-editor': Editor | null;
  /** The current tool's id. */
  tool: string;
  /** After each refresh of the window around the canvas. */
  chrome: undefined;
  /** The active editor's view has changed. */
  view: undefined;
  closed: Editor;
  'show-home': undefined;
  user: undefined;
}

export interface AppOptions {
  prefs: Preferences;
  /** `app` inside the cloud desktop. */
  env?: string;
  user?: CloudUser | null;
  picture?: string | null;
  onSignIn?: (() => unknown) | null;
  onSignOut?: (() => unknown) | null;
}

export interface NotifyOptions {
  error?: boolean;
  /** Only speak the message to assistive technology, since everybody else sees what it says. */
  polite?: boolean;
  /** Milliseconds until the notice fades. */
  timeout?: number;
  /** A button in the notice, which then stays longer. */
  action?: NoticeAction;
}

/** The dialogs that feature code opens without importing them. */
export interface AppDialogs {
  /** The values on OK, also with `__action` for an extra button, or nothing. */
  form<V extends object = FormValues>(
    options: FormDialogOptions<NoInfer<V>>,
  ): Promise<FormAnswer<V> | undefined>;
  confirm(options: ConfirmOptions): Promise<unknown>;
  alert(options: { title: string; message: string }): Promise<unknown>;
  open(options: DialogOptions): Promise<unknown>;
  /** The Move, Rotate, Reflect, Scale, Shear and Transform Each dialogs; the tools set it. */
  transform(kind: TransformKind, options?: TransformDialogOptions): Promise<unknown>;
}

/**
 * Members that features put on the `App`; each declares its own here by declaration merging. Those listed in
 * this file are the ones that the shell itself calls when they are set.
 */
export interface AppExtras {
  /** Fills the start screen; later features wrap it. */
  renderHome?: (host: HTMLElement) => unknown;
  newDocumentDialog?: () => unknown;
  /** Hands what was copied to the system's clipboard. */
  clipboardToSystem?: () => unknown;
  recentMenuItems?: () => MenuItem[];
  fontMenuItems?: () => MenuItem[];
  sizeMenuItems?: () => MenuItem[];
  /** Decides which tools the tool bar shows; null shows all. */
  toolbarFilter?: ((toolId: string) => boolean) | null;
  openToolDrawer?: (anchor: HTMLElement) => unknown;
  openColorPicker?: (which: 'fill' | 'stroke') => unknown;
  /** Offers the effects in a menu below an element. */
  showEffectMenu?: (anchor: HTMLElement) => unknown;
  /** Shows the pointer's position. */
  setPointerStatus?: (event: ToolEvent | null) => void;
}

export interface App extends AppExtras, AppChrome {}

declare module '../../editing/gestures/tool' {
  interface ToolHost extends App {}
}

/**
 * The one application object of a page: open documents, registries, the window around the canvas. Members that
 * features replace at run time are always called through the object.
 */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the chrome exists from `start` on, all else is optional
export class App extends Emitter<AppEvents> {
  readonly root: HTMLElement;
  readonly prefs: Preferences;
  readonly env: string;
  user: CloudUser | null;
  picture: string | null;
  readonly onSignIn: (() => unknown) | null;
  readonly onSignOut: (() => unknown) | null;
  /** Open editors in the order of their tabs. */
  readonly editors: Editor[] = [];
  editor: Editor | null = null;
  /** The one that was active before, which may be closed by now. */
  lastEditor: Editor | null = null;
  readonly toolClasses = new Map<string, ToolClass>();
  readonly tools = new Map<string, Tool>();
  readonly menuSources = new Map<string, MenuSource>();
  toolId = 'selection';
  /** The selection tool that Mod brings back for as long as it is held. */
  lastSelectionTool = 'selection';
  readonly commands: CommandRegistry;
  alignTo: 'selection' | 'artboard' | 'key' = 'selection';
  alignKey: string | null = null;
  readonly views = new Map<Editor, CanvasRenderer>();
  dockOpen: boolean;
  readonly dialogs: AppDialogs;
  /** The panels to dock at start. */
  readonly panelClasses: PanelClass[] = [];
  /** The cloud desktop, or what stands in for it; null without one. Set before any feature is installed. */
  cirrane: CloudSdk | null = null;
  /** Normalised shortcuts of the tools. */
  toolKeys = new Map<string, string>();
  /** Brings the features that come after the first canvas; absent where there are none. */
  later?: Late<unknown>;
  /** Whether all features are installed. */
  isComplete = true;
  /** How many documents were named by the program. */
  untitled = 0;
  private readonly undos: (() => void)[] = [];
  private readonly end = new AbortController();
  /** For listeners on the page, which go with the application: `{ signal: app.ended }`. */
  readonly ended = this.end.signal;

  constructor(root: HTMLElement, options: AppOptions) {
    super();
    this.root = root;
    this.prefs = options.prefs;
    this.env = options.env ?? 'web';
    this.user = options.user ?? null;
    this.picture = options.picture ?? null;
    this.onSignIn = options.onSignIn ?? null;
    this.onSignOut = options.onSignOut ?? null;
    this.commands = new CommandRegistry(this);
    this.dockOpen = this.prefs.get('dockOpen') && !isCompactWindow();
    this.dialogs = appDialogs(this);
    registerCoreCommands(this);
  }

  /** Does what needs all features: at once, but for the first moments of the page. */
  whenComplete(action: () => unknown): void {
    if (this.isComplete) action();
    else void this.commands.attempt(this.later!).then(action);
  }

  /** Stores the class under its id; a later one with the same id takes its place, also in the hand of the user. */
  registerTool(tool: ToolClass): void {
    const { id } = tool;
    const made = this.tools.get(id);
    this.toolClasses.set(id, tool);
    if (!made) return;
    this.tools.delete(id);
    this.input.afterPress(() => {
      if (this.toolId !== id) return;
      made.commit();
      made.deactivate();
      this.setTool(id);
    });
  }

  /** Docks the panel. */
  registerPanel(panel: PanelClass): void {
    this.panelClasses.push(panel);
  }

  /** Has something undone when the application ends: whatever a feature leaves outside of the application. */
  own(...undos: (() => void)[]): void {
    this.undos.push(...undos);
  }

  /** Ends the application. Open documents go as they are, and no hook or listener stays behind. */
  destroy(): void {
    this.end.abort();
    for (const undo of this.undos.splice(0).reverse()) undo();
    for (const view of this.views.values()) view.destroy();
    for (const editor of this.editors) editor.destroy();
    this.root.remove();
  }

  getTool(id: string): Tool | null {
    const made = this.tools.get(id);
    if (made) return made;
    const ToolOfId = this.toolClasses.get(id);
    if (!ToolOfId) return null;
    const tool = new ToolOfId(this);
    this.tools.set(id, tool);
    return tool;
  }

  get tool(): Tool | null {
    return this.getTool(this.toolId);
  }

  /** Builds the window; called once, after all features are installed. */
  start(): void {
    applyTheme(this.prefs.get('theme'));
    buildChrome(this);
    installKeyboard(this);
    showExpectedErrors(this);
    const warn = (event: Event): void => {
      if (this.env !== 'app' && this.editors.some(editor => editor.doc.dirty)) event.preventDefault();
    };
    window.addEventListener('beforeunload', warn, { signal: this.ended });
    this.root.setAttribute('aria-busy', 'false');
    this.refreshChrome();
    this.emit('started');
    if (!this.later) this.emit('complete');
  }

  setUser(user: CloudUser | null, picture: string | null): void {
    this.user = user;
    this.picture = picture;
    this.renderAccount();
    this.emit('user');
  }

  renderAccount(): void {
    renderAccount(this);
  }

  /** Shows or hides the panels; a narrow window doesn't remember it. */
  setDockOpen(wanted: boolean): void {
    // Whoever asks for panels that a key has hidden wants to see them.
    const open = this.showHidden() || wanted;
    this.dockOpen = open;
    if (!isCompactWindow()) this.prefs.set('dockOpen', open);
    this.root.classList.toggle('dock-closed', !open);
    this.statusbar.refresh();
    if (open) {
      this.dock.update();
      revealAbovePanels(this);
    } else returnBelowPanels(this);
  }

  /** Brings back what the Tab key has hidden; answers whether there was anything. */
  showHidden(): boolean {
    const { classList } = this.root;
    const hidden = ['hide-panels', 'hide-dock'].filter(name => classList.contains(name));
    classList.remove(...hidden);
    return hidden.length > 0;
  }

  openPanel(id: string): void {
    if (!this.dock.panels.has(id)) return;
    this.showHidden();
    if (!this.dockOpen) this.setDockOpen(true);
    this.dock.openPanel(id);
  }

  /** The canvas's own menu, at a point of the window. */
  showContextMenu(x: number, y: number): void {
    this.whenComplete(() => contextMenu(this, CANVAS_CONTEXT_MENU, x, y, 'Canvas context menu'));
  }

  /** A menu below the element that opened it. */
  showMenuAt(anchor: HTMLElement, entries: MenuSpec[], label: string): MenuHandle {
    const { left, bottom } = anchor.getBoundingClientRect();
    return popupMenu(this, menuItems(this, entries), { x: left, y: bottom + 4, anchor, label });
  }

  setCanvasCursor(cursor: string): void {
    this.canvasHost.style.cursor = cursor || 'default';
  }

  setStatusHint(text: string): void {
    this.statusbar?.setHint(text);
  }

  /** A notice that fades by itself; before the window is built there is nowhere to show one. */
  notify(message: string, options: NotifyOptions = {}): void {
    if (!this.toastHost) return;
    if (options.polite) announce(message);
    else showToast(this.toastHost, message, options);
  }

  describeSelection(editor: Editor | null = this.editor): string {
    return describeSelection(editor);
  }

  addDocument(
    doc: Document,
    { file = null, activate = true }: { file?: FileBinding | null; activate?: boolean } = {},
  ): Editor {
    const editor = new Editor(doc, this.prefs, file);
    this.editors.push(editor);
    watchEditor(this, editor);
    if (activate) this.activate(editor);
    else this.renderTabs();
    return editor;
  }

  newDocument(options: CreateOptions = {}): Editor {
    const name = options.name ?? `Untitled-${++this.untitled}`;
    return this.addDocument(Document.create({ ...options, name }));
  }

  /** Makes a document the one that is shown and edited; null shows the start screen. */
  activate(editor: Editor | null): void {
    if (editor && editor === this.editor) return;
    // What it changes would be out of sight.
    closePopover();
    this.tool?.commit();
    if (this.editor) this.viewHost(this.editor)?.setAttribute('hidden', '');
    this.lastEditor = this.editor ?? this.lastEditor;
    this.editor = editor;
    this.root.classList.toggle('no-doc', !editor);
    // Tabs and rulers take their room first, since a new view is fitted to what is left.
    this.renderTabs();
    this.rulers.refresh();
    if (editor) {
      this.hideHome();
      this.showEditor(editor);
    } else if (this.prefs.get('showStartScreen')) this.showHome();
    if (editor) scheduleSelectionAnnouncement(this, editor);
    this.refreshChrome();
    this.tool?.activate();
    this.emit('active-editor', editor);
  }

  /** Answers whether the document was closed; the user may keep it open. */
  async closeDocument(editor: Editor | null = this.editor, { force = false } = {}): Promise<boolean> {
    if (!editor) return true;
    if (!force && editor.doc.dirty && !(await this.settleUnsavedChanges(editor))) return false;
    const index = this.editors.indexOf(editor);
    if (index < 0) return true;
    this.editors.splice(index, 1);
    const host = this.viewHost(editor);
    this.views.get(editor)?.destroy();
    this.views.delete(editor);
    host?.remove();
    if (this.editor === editor) this.activate(this.editors[index] ?? this.editors.at(-1) ?? null);
    else this.renderTabs();
    if (this.lastEditor === editor) this.lastEditor = this.editor;
    this.emit('closed', editor);
    editor.destroy();
    return true;
  }

  /** Leads to the start screen. No document is active meanwhile, so that nothing changes what nobody sees. */
  showHome(): void {
    if (this.editor) {
      this.activate(null);
      if (!this.home.hidden) return;
    }
    this.home.hidden = false;
    this.canvasHost.blur();
    this.emit('show-home');
    this.renderHome?.(this.home);
  }

  renderTabs(): void {
    renderTabs(this);
  }

  /** Brings everything around the canvas up to date. */
  refreshChrome(): void {
    this.renderTabs();
    this.toolbar.refreshTool();
    this.toolbar.refreshPaint();
    this.statusbar.refresh();
    this.rulers.refresh();
    this.dock.update();
    renderIsolationBar(this);
    this.emit('chrome');
  }

  setTool(id: string): void {
    const next = this.getTool(id);
    if (!next) return;
    closePopover();
    const tool = this.tool;
    if (tool && tool.id !== id) {
      tool.commit();
      tool.deactivate();
    }
    this.toolId = id;
    if (SELECTION_TOOLS.has(id)) this.lastSelectionTool = id;
    if (this.editor) {
      this.editor.tool = next;
      this.editor.hover = null;
      next.activate();
      this.editor.emit('overlay');
    }
    this.toolbar.refreshTool();
    this.statusbar.refresh();
    this.emit('tool', id);
  }

  /** The document point under a pointer event. */
  eventToDoc(event: { clientX: number; clientY: number }): { x: number; y: number } {
    const editor = this.editor;
    const host = (editor && this.viewHost(editor)) || this.canvasHost;
    const { left, top } = host.getBoundingClientRect();
    const point = { x: event.clientX - left, y: event.clientY - top };
    return editor ? editor.view.toDoc(point.x, point.y) : point;
  }

  showShortcuts(): Promise<unknown> {
    return showShortcuts(this);
  }

  /** Uncovers the canvas, which takes over the focus that the start screen had, or nobody. */
  private hideHome(): void {
    const focus = document.activeElement;
    const isFree = focus === document.body || this.home.contains(focus);
    if (!this.home.hidden) {
      this.home.hidden = true;
      // Fitted now, the canvas beside them has its final width before the artwork is drawn for the first time.
      this.toolbar.refit();
      this.dock.fitStrip();
    }
    if (isFree) this.canvasHost.focus({ preventScroll: true });
  }

  private viewHost(editor: Editor): HTMLElement | null {
    return this.views.get(editor)?.host ?? null;
  }

  /** Puts the editor's canvas on show; it is made when the editor is shown for the first time. */
  private showEditor(editor: Editor): void {
    let view = this.views.get(editor);
    if (!view) {
      const host = buildElement('div.view-host');
      this.canvasHost.append(host);
      view = new CanvasRenderer(host, editor, { theme: this.prefs.get('theme') });
      this.views.set(editor, view);
    }
    view.host.removeAttribute('hidden');
    view.resize();
    view.invalidate();
    editor.tool = this.tool;
  }

  /** Asks what to do with unsaved work; answers whether the document may close. */
  private async settleUnsavedChanges(editor: Editor): Promise<boolean> {
    const answer = await this.dialogs.open({
      title: 'Tessary',
      className: 'message',
      body: buildElement('p', `Save changes to "${editor.name}" before closing?`),
      buttons: [
        { label: "Don't Save", value: 'discard', left: true },
        { label: 'Cancel', value: 'cancel' },
        { label: 'Save', value: 'save', primary: true },
      ],
    });
    if (answer !== 'save') return answer === 'discard';
    const { version } = editor.doc.nodes;
    const saved = !!(await this.commands.run('file.save', { editor }));
    // Saving takes a while, and the canvas stays open to work on: that work is asked about, too.
    const isEdited = editor.doc.dirty && editor.doc.nodes.version !== version;
    return saved && (!isEdited || this.settleUnsavedChanges(editor));
  }
}
