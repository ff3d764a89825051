import type { Panel, PanelClass } from '../panels/panel';

export interface Toolbar {
  readonly el: HTMLElement;
  refreshTool(): void;
  /** Updates the fill and stroke of the active editor. */
  refreshPaint(): void;
  /** Updates the tooltips after shortcuts have changed. */
  refreshTips(): void;
  closeFlyout(): void;
  /** Rebuilds all sections from the registered tools. */
  rebuild(): void;
  /** Contains the sections. */
  readonly list: HTMLElement;
  /** Recalculates the number of columns. */
  refit(): void;
}

/** Which panels are tabs and which are buttons in the strip. Part of a workspace. */
export interface DockLayout {
  dock: string[];
  strip: string[];
  active: string | null;
}

/** The panels at the right edge: tabs, and a strip of buttons for all others. */
export interface Dock {
  readonly el: HTMLElement;
  readonly panels: ReadonlyMap<string, Panel>;
  readonly flyoutId: string | null;
  register(panelClass: PanelClass): Panel;
  /** Shows the stored tab. Called once the initial panels are registered. */
  start(): void;
  /** Docks panels that were registered later, at the position where they would initially be. */
  add(panelClasses: readonly PanelClass[]): void;
  showTab(id: string): void;
  /** Shows a panel: its tab, or otherwise the flyout. */
  openPanel(id: string, options?: { focus?: boolean }): void;
  /** Opens the panel menu below an element. */
  openPanelMenu(id: string, anchor: HTMLElement): void;
  closeFlyout(): void;
  /** Recalculates which groups of the strip are collapsed into one button. */
  fitStrip(): void;
  isOpen(id: string): boolean;
  getLayout(): DockLayout;
  setLayout(layout: Partial<DockLayout>): void;
  /** Updates the visible panels, at most once per frame. */
  update(): void;
}

export interface StatusBar {
  readonly el: HTMLElement;
  refresh(): void;
  setHint(text: string): void;
}

export interface Rulers {
  refresh(): void;
  /** Marks a position in canvas pixels. Null removes the mark. */
  setPointer(position: { sx: number; sy: number } | null): void;
}
