import type { ParaAttrs, TabStop } from '../../core/document/text-types';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import { defaultStopAfter, sortedTabStops } from '../../engines/type/layout/tabs';
import type { App } from '../../shell/app/app';
import { getParaAttrs, setParaAttrs } from '../../type/attributes/type-attributes';
import { activeTypeSession } from '../../type/attributes/type-targets';
import { type TabRulerTarget, tabRulerTarget } from './ruler-target';
import {
  alignedStop,
  findStop,
  lengthOr0,
  putStop,
  repeatStop,
  rulerSteps,
  type TabAlignment,
  toThousandths,
} from './tab-stops';

/** Changes with the same key form one undo step. */
export interface TabStep {
  coalesce?: string;
}

export type IndentKind = 'first' | 'left';

/** Edits the tab stops and indents of the targeted paragraphs, for the Tabs panel and both rulers. */
export class TabEditing {
  /** The index of the selected stop in sorted order. */
  selected: number | null = null;
  /** The alignment of new stops. */
  newAlign: TabAlignment = 'left';
  target: TabRulerTarget | null = null;
  /** Pixels per point on the panel's ruler. Stops snap to its ticks. */
  scale = 1;
  private readonly app: App;
  private readonly changed: () => void;

  constructor(app: App, changed: () => void) {
    this.app = app;
    this.changed = changed;
  }

  get unit(): string {
    return this.app.editor?.doc.root.units ?? 'pt';
  }

  get isWriting(): boolean {
    return !!activeTypeSession(this.app);
  }

  get isMixed(): boolean {
    return getParaAttrs(this.app)?.tabs === MIXED;
  }

  /** Sorted by position. Empty if the paragraphs have different stops. */
  get stops(): readonly TabStop[] {
    const tabs = getParaAttrs(this.app)?.tabs;
    return tabs === MIXED ? [] : sortedTabStops(tabs);
  }

  get selectedStop(): TabStop | null {
    return this.selected === null ? null : (this.stops[this.selected] ?? null);
  }

  get indents(): { left: number; first: number } {
    const attrs = getParaAttrs(this.app);
    return { left: lengthOr0(attrs?.indentLeft), first: lengthOr0(attrs?.indentFirst) };
  }

  /** Updates the target. */
  follow(): void {
    this.target = tabRulerTarget(this.app);
    if (!this.selectedStop) this.selected = null;
  }

  snap(pos: number): number {
    const inside = Math.min(this.target?.width ?? 0, Math.max(0, pos));
    if (!this.app.prefs.get('tabsSnap')) return toThousandths(inside);
    const { minor } = rulerSteps(this.scale, this.unit);
    return toThousandths(Math.round(inside / minor) * minor);
  }

  select(index: number | null): void {
    this.selected = index;
    this.newAlign = this.selectedStop?.align ?? this.newAlign;
    this.changed();
  }

  /** Adds a stop and returns its index. An existing stop at this position is kept. */
  addTab(pos: number, step?: TabStep): number {
    const { stops } = this;
    const known = findStop(stops, pos);
    if (known >= 0) return known;
    const put = putStop(stops, alignedStop({ pos }, this.newAlign));
    this.selected = put.index;
    this.setStops(put.stops, 'Add Tab', step);
    return put.index;
  }

  /** Adds a stop at the next default position. For keyboard users. */
  addNextTab(): void {
    const last = this.stops.at(-1)?.pos ?? Math.max(0, this.indents.left);
    const scale = this.target?.scale ?? 1;
    // The offset compensates for rounding errors from scaling.
    this.addTab(defaultStopAfter(last / scale + 0.01) * scale);
  }

  moveTab(index: number, pos: number, step?: TabStep): number {
    const { stops } = this;
    const moved = putStop(stops.toSpliced(index, 1), { ...stops[index], pos: Math.max(0, pos) });
    this.selected = moved.index;
    this.setStops(moved.stops, 'Move Tab', step);
    return moved.index;
  }

  removeTab(index: number, step?: TabStep): void {
    this.selected = null;
    this.setStops(this.stops.toSpliced(index, 1), 'Delete Tab', step);
  }

  setAlign(align: TabAlignment): void {
    this.newAlign = align;
    if (this.selectedStop) this.changeSelected(stop => alignedStop(stop, align), 'Tab Alignment');
    else this.changed();
  }

  setLeader(leader: string): void {
    this.changeSelected(({ leader: _, ...stop }) => ({ ...stop, ...(leader && { leader }) }), 'Tab Leader');
  }

  setDecimal(decimal: string): void {
    this.changeSelected(stop => ({ ...stop, decimal: decimal || '.' }), 'Tab Alignment');
  }

  repeatTab(): void {
    const { selected, target, stops, indents } = this;
    const repeated = selected !== null && target && repeatStop(stops, selected, indents.left, target.width);
    if (repeated) this.setStops(repeated, 'Repeat Tab');
  }

  clearTabs(): void {
    this.selected = null;
    this.setStops([], 'Clear Tabs');
  }

  /** The first line doesn't move when the left indent changes. */
  moveIndent(kind: IndentKind, pos: number, step?: TabStep): void {
    const { left, first } = this.indents;
    if (kind === 'first') this.set({ indentFirst: pos - left }, 'First-Line Indent', step);
    else this.set({ indentLeft: pos, indentFirst: left + first - pos }, 'Left Indent', step);
  }

  resetIndents(): void {
    this.set({ indentLeft: 0, indentFirst: 0 }, 'Reset Indents');
  }

  private changeSelected(change: (stop: TabStop) => TabStop, label: string): void {
    const { selected, selectedStop, stops } = this;
    if (selected !== null && selectedStop) this.setStops(stops.with(selected, change(selectedStop)), label);
  }

  private setStops(stops: readonly TabStop[], label: string, step?: TabStep): void {
    this.set({ tabs: stops.length ? [...stops] : null }, label, step);
  }

  private set(patch: Partial<ParaAttrs>, label: string, step?: TabStep): void {
    setParaAttrs(this.app, patch, { label, ...step });
    this.changed();
  }
}
