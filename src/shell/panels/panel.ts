import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import type { MenuSpec } from '../commands/menu-types';
import { buildElement, type ElementChild } from '../ui/build-element';
import type { SwitchPreference } from './preference-check';

export interface PanelClass {
  new (app: App): Panel;
  readonly id: string;
  readonly title: string;
  readonly icon: string;
  readonly placement: 'strip' | 'dock';
  readonly shortcut: string;
}

/**
 * The base class of all panels. The dock creates one instance of each class and calls its hooks. The content
 * is built when the panel is first shown.
 */
export class Panel {
  static readonly id: string = 'panel';
  static readonly title: string = 'Panel';
  static readonly icon: string = 'square-dashed';
  static readonly placement: 'strip' | 'dock' = 'strip';
  static readonly shortcut: string = '';

  readonly app: App;
  /** The container of the content. Set before `build` is called. */
  el: HTMLElement;
  built = false;
  visible = false;

  constructor(app: App) {
    this.app = app;
    this.el = document.createElement('div');
    this.el.className = `panel-body panel-${this.id}`;
  }

  get id(): string {
    return (this.constructor as typeof Panel).id;
  }

  get editor(): Editor | null {
    return this.app.editor;
  }

  /** True if there is a document that the user may edit. */
  protected get canEdit(): boolean {
    return !!this.editor && !this.editor.doc.readOnly;
  }

  /** Resolves to the real panel once its module is loaded. */
  loaded(): Promise<Panel> {
    return Promise.resolve(this);
  }

  /** Builds the content if necessary. If `build` throws, the next call tries again. */
  ensureBuilt(): void {
    if (this.built) return;
    this.build();
    this.built = true;
  }

  /** Returns the content, which gets the default margins. */
  protected makeContent(): ElementChild {
    return null;
  }

  /**
   * Adds the content to `el`. Panels that need the full width override this method instead of `makeContent`.
   */
  build(): void {
    const content = this.makeContent();
    if (content) this.el.append(buildElement('section.panel-section', content));
  }

  /** Updates the content for the active editor. */
  update(): void {}

  /**
   * Called when a document is closed, even if the panel is hidden. Must release all references to the
   * document.
   */
  forget(_editor: Editor): void {}

  /** Returns the entries of the panel menu. */
  menu(): MenuSpec[] {
    return [];
  }

  /** Returns the menu entry that shows or hides the optional part of the panel. */
  protected optionsEntry(key: SwitchPreference): MenuSpec {
    const { prefs } = this.app;
    const isShown = prefs.get(key);
    return {
      label: isShown ? 'Hide Options' : 'Show Options',
      run: () => {
        prefs.set(key, !isShown);
        this.update();
      },
    };
  }

  shown(): void {
    this.visible = true;
    this.ensureBuilt();
    this.update();
  }

  hidden(): void {
    this.visible = false;
  }
}
