import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import type { MenuSpec } from '../commands/menu-types';
import { buildElement, type ElementChild } from '../ui/build-element';

export interface PanelClass {
  new (app: App): Panel;
  readonly id: string;
  readonly title: string;
  readonly icon: string;
  readonly placement: 'strip' | 'dock';
  readonly shortcut: string;
}

/** The base of every panel. The dock makes one of each class and calls the hooks; content is built when first shown. */
export class Panel {
  static readonly id: string = 'panel';
  static readonly title: string = 'Panel';
  static readonly icon: string = 'square-dashed';
  static readonly placement: 'strip' | 'dock' = 'strip';
  static readonly shortcut: string = '';

  readonly app: App;
  /** Where the content goes; set before it is built. */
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

  /** Whether there is a document that its user may change. */
  protected get canEdit(): boolean {
    return !!this.editor && !this.editor.doc.readOnly;
  }

  /** The panel itself, for whoever goes on in it: what is docked may still wait for its module. */
  loaded(): Promise<Panel> {
    return Promise.resolve(this);
  }

  /** Builds the content once; a build that throws is tried again next time. */
  ensureBuilt(): void {
    if (this.built) return;
    this.build();
    this.built = true;
  }

  /** Makes what the panel shows, within the usual margins. */
  protected makeContent(): ElementChild {
    return null;
  }

  /** Fills `el` with that. A panel whose lists or bars reach from edge to edge fills it by itself. */
  build(): void {
    const content = this.makeContent();
    if (content) this.el.append(buildElement('section.panel-section', content));
  }

  /** Brings the content up to the active editor. */
  update(): void {}

  /** A document was closed: what the panel still holds of it goes, be it on show or not. */
  forget(_editor: Editor): void {}

  /** The entries of the panel's own menu. */
  menu(): MenuSpec[] {
    return [];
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
