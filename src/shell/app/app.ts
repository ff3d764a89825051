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
import { SELECTION_TOOLS } from './selection-tools';
import { applyTheme } from './themes';
import { type NoticeAction, showToast } from './toasts';

export interface AppEvents {
  /** The window is built. Panel commands can be registered. */
  started: undefined;
  /** All features are installed, including those loaded after the first canvas. */
  complete: undefined;
  /** Startup is finished. */
  ready: undefined;
  'active-editor': Editor | null;
  /** The id of the current tool. */
  tool: string;
  /** The window around the canvas was refreshed. */
  chrome: undefined;
  /** The view of the active editor has changed. */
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
  /** Only announces the message to screen readers, because it is already visible elsewhere. */
  polite?: boolean;
  /** Time until the notice disappears, in milliseconds. */
  timeout?: number;
  /** A button in the notice, which then stays longer. */
  action?: NoticeAction;
}

/** Opens dialogs without importing their modules. */
export interface AppDialogs {
  /**
   * Returns the values on OK or an extra button, whose name is in `__action`. Returns undefined on Cancel.
   */
  form<V extends object = FormValues>(
    options: FormDialogOptions<NoInfer<V>>,
  ): Promise<FormAnswer<V> | undefined>;
  confirm(options: ConfirmOptions): Promise<unknown>;
  alert(options: { title: string; message: string }): Promise<unknown>;
  open(options: DialogOptions): Promise<unknown>;
  /** The Move, Rotate, Reflect, Scale, Shear and Transform Each dialogs. Set by the tools. */
  transform(kind: TransformKind, options?: TransformDialogOptions): Promise<unknown>;
}

/**
 * Members that features add to the `App` by declaration merging. Only those that the shell itself calls are
 * listed here.
 */
export interface AppExtras {
  /** Fills the start screen. Other features wrap it. */
  renderHome?: (host: HTMLElement) => unknown;
  newDocumentDialog?: () => unknown;
  /** Writes the last copy to the system clipboard. */
  clipboardToSystem?: () => unknown;
  recentMenuItems?: () => MenuItem[];
  fontMenuItems?: () => MenuItem[];
  sizeMenuItems?: () => MenuItem[];
  /** Returns true for tools that the toolbar shows. Null shows all tools. */
  toolbarFilter?: ((toolId: string) => boolean) | null;
  openToolDrawer?: () => unknown;
  openColorPicker?: (which: 'fill' | 'stroke') => unknown;
  /** Opens a menu of effects below an element. */
  showEffectMenu?: (anchor: HTMLElement) => unknown;
  /** Shows the position of the pointer. */
  setPointerStatus?: (event: ToolEvent | null) => void;
}

export interface App extends AppExtras, AppChrome {}

declare module '../../editing/gestures/tool' {
  interface ToolHost extends App {}
}

/**
 * The application object: open documents, registries and the window around the canvas. There is one per page.
 * Always call its methods through the object, since features can replace them at runtime.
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
  /** Open editors, in the order of their tabs. */
  readonly editors: Editor[] = [];
  editor: Editor | null = null;
  /** The previously active editor. It may be closed. */
  lastEditor: Editor | null = null;
  readonly toolClasses = new Map<string, ToolClass>();
  readonly tools = new Map<string, Tool>();
  readonly menuSources = new Map<string, MenuSource>();
  toolId = 'selection';
  /** The selection tool that is active while Mod is held. */
  lastSelectionTool = 'selection';
  readonly commands: CommandRegistry;
  alignTo: 'selection' | 'artboard' | 'key' = 'selection';
  alignKey: string | null = null;
  readonly views = new Map<Editor, CanvasRenderer>();
  dockOpen: boolean;
  readonly dialogs: AppDialogs;
  /** The panels to dock at startup. */
  readonly panelClasses: PanelClass[] = [];
  /** The cloud desktop or its replacement, or null. Set before any feature is installed. */
  cirrane: CloudSdk | null = null;
  /** Tool ids by normalized shortcut. */
  toolKeys = new Map<string, string>();
  /** Installs the features that load after the first canvas. Undefined if there are none. */
  later?: Late<unknown>;
  /** True once all features are installed. */
  isComplete = true;
  /** The number of untitled documents so far. */
  untitled = 0;
  private readonly undos: (() => void)[] = [];
  private readonly end = new AbortController();
  /** Removes page listeners when the application ends: `{ signal: app.ended }`. */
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

  /** Runs an action once all features are installed. */
  whenComplete(action: () => unknown): void {
    if (this.isComplete) action();
    else void this.commands.attempt(this.later!).then(action);
  }

  /** Registers a tool class. Replaces an earlier class with the same id, even if that tool is in use. */
  registerTool(tool: ToolClass): void {
    const { id } = tool;
    const made = this.tools.get(id);
    this.toolClasses.set(id, tool);
    if (!made || made.isBehind?.()) return;
    this.tools.delete(id);
    this.input.afterPress(() => {
      if (this.toolId !== id) return;
      made.commit();
      made.deactivate();
      this.setTool(id);
    });
  }

  /** Registers a panel, which is docked at startup. */
  registerPanel(panel: PanelClass): void {
    this.panelClasses.push(panel);
  }

  /**
   * Registers cleanup functions for anything outside the application object. They run when the application
   * ends.
   */
  own(...undos: (() => void)[]): void {
    this.undos.push(...undos);
  }

  /** Ends the application and removes all hooks and listeners. Closes documents without saving. */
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

  /** Builds the window. Called once, after the features have been installed. */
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

  /** Shows or hides the dock. The choice isn't stored for narrow windows. */
  setDockOpen(wanted: boolean): void {
    // If the Tab key has hidden the panels, they are always shown again.
    const open = this.showHidden() || wanted;
    this.dockOpen = open;
    if (!isCompactWindow()) this.prefs.set('dockOpen', open);
    this.root.classList.toggle('dock-closed', !open);
    this.statusbar.refresh();
    if (open) this.dock.update();
  }

  /** Shows what the Tab key has hidden. Returns false if nothing was hidden. */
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

  /** Opens the context menu of the canvas at a window position. */
  showContextMenu(x: number, y: number): void {
    this.whenComplete(() => contextMenu(this, CANVAS_CONTEXT_MENU, x, y, 'Canvas context menu'));
  }

  /** Opens a menu below an element. */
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

  /** Shows a notice that disappears by itself. Does nothing until the window is built. */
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

  /** Makes a document the active one. Null shows the start screen, unless the user has turned it off. */
  activate(editor: Editor | null): void {
    if (editor && editor === this.editor) return;
    // An open popover belongs to the previous document.
    closePopover();
    this.tool?.commit();
    if (this.editor) this.viewHost(this.editor)?.setAttribute('hidden', '');
    this.lastEditor = this.editor ?? this.lastEditor;
    this.editor = editor;
    this.root.classList.toggle('no-doc', !editor);
    // A new view is fitted to the remaining space, so tabs and rulers have to be laid out first.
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

  /** Returns false if the user keeps the document open. */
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

  /** Shows the start screen. Deactivates the document, so that nothing changes it while it is hidden. */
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

  /** Updates everything around the canvas. */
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
      if (tool.postpone?.(() => this.setTool(id))) return;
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

  /** Returns the document coordinates of a pointer event. */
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

  /** Hides the start screen. Focuses the canvas if the focus was there or nowhere. */
  private hideHome(): void {
    const focus = document.activeElement;
    const isFree = focus === document.body || this.home.contains(focus);
    if (!this.home.hidden) {
      this.home.hidden = true;
      // Lay out the bars now, so that the canvas has its final width when it is first drawn.
      this.toolbar.refit();
      this.dock.fitStrip();
    }
    if (isFree) this.canvasHost.focus({ preventScroll: true });
  }

  private viewHost(editor: Editor): HTMLElement | null {
    return this.views.get(editor)?.host ?? null;
  }

  /** Shows the canvas of an editor. Creates it on first use. */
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

  /** Asks whether to save unsaved changes. Returns true if the document may be closed. */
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
    // The document can be edited while it is being saved. Ask again about these changes.
    const isEdited = editor.doc.dirty && editor.doc.nodes.version !== version;
    return saved && (!isEdited || this.settleUnsavedChanges(editor));
  }
}
