import type { Panel, PanelClass } from '../panels/panel';

/** The tool bar at the left edge. */
export interface Toolbar {
  readonly el: HTMLElement;
  /** Shows which tool is current. */
  refreshTool(): void;
  /** Shows the active editor's fill and stroke. */
  refreshPaint(): void;
  /** Renews the tooltips after shortcuts have changed. */
  refreshTips(): void;
  closeFlyout(): void;
  /** Builds all sections again from the registered tools. */
  rebuild(): void;
  /** Holds the sections. */
  readonly list: HTMLElement;
  /** Opens a bar of its own for some tools, at a point of the window. */
  tearOff(ids: readonly string[], x?: number, y?: number): HTMLElement;
  /** Chooses the number of columns again. */
  refit(): void;
}

/** Which panels are tabs and which are buttons of the strip; part of a workspace. */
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
  /** Shows the stored tab; called once the panels of the start are registered. */
  start(): void;
  /** Docks panels that came later where they would be if they had been there from the start. */
  add(panelClasses: readonly PanelClass[]): void;
  showTab(id: string): void;
  /** Shows a tab, or opens the panel in the flyout. */
  openPanel(id: string, options?: { focus?: boolean }): void;
  /** Shows the panel's own menu below an element. */
  openPanelMenu(id: string, anchor: HTMLElement): void;
  closeFlyout(returnFocus?: boolean): void;
  /** Decides again which groups of the strip fold into one button. */
  fitStrip(): void;
  isOpen(id: string): boolean;
  getLayout(): DockLayout;
  setLayout(layout: Partial<DockLayout>): void;
  /** Brings the visible panels up to date; requests within one display frame are one. */
  update(): void;
}

/** The line below the canvas. */
export interface StatusBar {
  readonly el: HTMLElement;
  refresh(): void;
  setHint(text: string): void;
}

/** The rulers along the canvas. */
export interface Rulers {
  refresh(): void;
  /** Marks a position in screen pixels of the canvas; null takes the mark away. */
  setPointer(position: { sx: number; sy: number } | null): void;
}
