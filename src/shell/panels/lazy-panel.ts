import { loadOnce, MISSING_PART_ADVICE } from '../../base/load-once';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import type { MenuSpec } from '../commands/menu-types';
import { Panel, type PanelClass } from './panel';

/** The properties of a panel that are needed before its module is loaded. */
export interface PanelDescription {
  id: string;
  title: string;
  icon: string;
  /** `dock` shows the panel as a tab, `strip` as a button in the strip. */
  placement?: PanelClass['placement'];
  shortcut?: string;
}

/**
 * Returns a panel class whose module is loaded when the panel is first shown. The loaded class doesn't need
 * its own `id`, `title` and so on.
 */
export function lazyPanel(
  { placement = 'strip', shortcut = '', ...names }: PanelDescription,
  fetch: () => Promise<new (app: App) => Panel>,
): PanelClass {
  const described = { ...names, placement, shortcut };
  const late = loadOnce(async () => Object.assign(await fetch(), described));

  class LazyPanel extends Panel {
    private content: Panel | null = null;

    constructor(app: App) {
      super(app);
      // biome-ignore lint/correctness/noConstructorReturn: once the module is here nothing needs to stand in for it
      if (late.value) return new late.value(app) as LazyPanel;
    }

    override build(): void {
      const giveUp = (): void => {
        this.built = false;
        this.app.notify(`The ${names.title} panel could not be loaded. ${MISSING_PART_ADVICE}`, {
          error: true,
        });
      };
      late().then(() => this.loaded(), giveUp);
    }

    override async loaded(): Promise<Panel> {
      const RealPanel = await late();
      if (!this.content) this.fill(new RealPanel(this.app));
      return this.content!;
    }

    override update(): void {
      this.content?.update();
    }

    override forget(editor: Editor): void {
      this.content?.forget(editor);
    }

    override menu(): MenuSpec[] {
      return this.content?.menu() ?? [];
    }

    override shown(): void {
      if (!this.content) {
        super.shown();
        return;
      }
      this.visible = true;
      this.content.shown();
    }

    override hidden(): void {
      super.hidden();
      this.content?.hidden();
    }

    /** Puts the content into the element that is already docked. */
    private fill(content: Panel): void {
      this.content = content;
      content.el = this.el;
      content.ensureBuilt();
      this.built = true;
      if (!this.visible) return;
      // Show the panel again, to set the focus and the panel menu.
      const { dock } = this.app;
      if (dock.flyoutId === this.id)
        dock.openPanel(this.id, { focus: dock.el.contains(document.activeElement) });
      else dock.showTab(this.id);
    }
  }
  return Object.assign(LazyPanel, described);
}
