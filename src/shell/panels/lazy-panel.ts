import { loadOnce, MISSING_PART_ADVICE } from '../../base/load-once';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import type { MenuSpec } from '../commands/menu-types';
import { Panel, type PanelClass } from './panel';

/** What the program shows of a panel before its module is here. */
export interface PanelDescription {
  id: string;
  title: string;
  icon: string;
  /** A tab, or else a button of the strip. */
  placement?: PanelClass['placement'];
  shortcut?: string;
}

/**
 * A panel whose module is fetched when it is first shown, an ordinary panel class to everybody else. The class that
 * arrives needs no names of its own.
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

    /** The content goes into the element that is docked already. */
    private fill(content: Panel): void {
      this.content = content;
      content.el = this.el;
      content.ensureBuilt();
      this.built = true;
      if (!this.visible) return;
      // Shown again, it gets the focus and the menu that were waiting for it.
      const { dock } = this.app;
      if (dock.flyoutId === this.id)
        dock.openPanel(this.id, { focus: dock.el.contains(document.activeElement) });
      else dock.showTab(this.id);
    }
  }
  return Object.assign(LazyPanel, described);
}
