import { clamp } from '../base/numbers';
import { idsBounds } from '../core/bounds/node-bounds';
import { transformRectBounds } from '../core/bounds/rects';
import type { Editor } from '../core/editor/editor';
import type { Point, Rect } from '../core/geometry/types';
import { liveGeneratorOf } from '../core/live/live-kinds';
import type { App } from '../shell/app/app';
import type { MenuSpec } from '../shell/commands/menu-types';
import { barButtonMakers } from '../shell/panels/bar-buttons';
import { objectKinds } from '../shell/panels/object-kinds';
import { appendChildren, buildElement } from '../shell/ui/build-element';
import { followPointer } from '../shell/ui/follow-pointer';
import { scrollAcross } from '../shell/ui/scroll-across';
import { iconButton } from '../shell/ui/small-controls';
import { setTabStop, stepFocus } from '../shell/ui/tab-stop';
import { type BarContent, barContent } from './bar-content';
import { objectKind, selectionKindName } from './object-kind';
import './task-bar.css';

/** The delays in milliseconds before the bar returns after a press on the canvas or a change of the view. */
const PRESS_REST = 60;
const VIEW_REST = 180;
/** The distances in pixels to the selection, to the bottom edge, and the minimum to all edges. */
const SELECTION_GAP = 18;
const BOTTOM_GAP = 28;
const EDGE = 8;
/** The minimum overlap in pixels for panels to count as covering the canvas. */
const COVERED = 40;

const STEPS = { ArrowRight: 1, ArrowLeft: -1, Home: Number.NEGATIVE_INFINITY, End: Number.POSITIVE_INFINITY };

/**
 * Returns the visible bounds of the selection. Objects in a perspective grid are displayed elsewhere, so the
 * bounds of their container are used.
 */
function seenBounds(editor: Editor): Rect | null {
  const { doc } = editor;
  const [first] = editor.selection;
  let seen: string | null = null;
  for (let up = doc.parentOf(first); up; up = doc.parentOf(up.id))
    if (liveGeneratorOf(up)?.ownSpace) seen = up.id;
  return seen ? idsBounds(doc, [seen]) : editor.selectionBounds();
}

/** A bar below the selection with its most likely commands. It is hidden while the user draws. */
export class TaskBar {
  private readonly app: App;
  private readonly el: HTMLElement;
  private readonly grip: HTMLButtonElement;
  /** The controls that depend on the selection. */
  private readonly list = buildElement('div.taskbar-list');
  private readonly markEnds = scrollAcross(this.list);
  /** Identifies the selection that the controls were built for. */
  private key = '';
  private content: BarContent | null = null;
  private frame = 0;
  private timer = 0;
  /** The earliest time at which the bar may reappear. */
  private due = 0;
  /** The position during a drag. */
  private dragged: Point | null = null;

  constructor(app: App) {
    this.app = app;
    this.el = app.taskbar;
    this.grip = this.buildGrip();
    this.el.addEventListener('keydown', event => this.onKeyDown(event));
    this.el.addEventListener('focusout', () => this.refreshSoon());
    app.canvasHost.addEventListener('pointerdown', () => this.hide());
    for (const type of ['pointerup', 'pointercancel'])
      window.addEventListener(type, () => this.refreshAfter(PRESS_REST), { signal: app.ended });
    window.addEventListener('resize', () => this.refreshSoon(), { signal: app.ended });
    app.on('view', () => {
      if (!app.prefs.get('taskbarPos')) this.hide();
      this.refreshAfter(VIEW_REST);
    });
    app.on('chrome', () => this.refreshSoon());
    app.on('tool', () => this.refreshSoon());
    const unfollow = app.prefs.on('change', ({ key }) => {
      if (key === 'contextualTaskbar' || key === 'taskbarPos') this.refresh();
    });
    app.own(unfollow);
    this.refresh();
  }

  /** Shows or hides the bar and updates it. For freehand tools, it is shown only if `isAskedFor` is set. */
  refresh(isAskedFor = false): void {
    const { app, el } = this;
    const { editor } = app;
    if (!app.prefs.get('contextualTaskbar') && this.hasFocus) app.canvasHost.focus({ preventScroll: true });
    if (!editor || !this.mayShow(editor) || (!isAskedFor && app.tool?.drawsFreehand)) {
      this.hide();
      return;
    }
    this.build(editor);
    this.content!.refresh(editor);
    for (const button of el.querySelectorAll<HTMLButtonElement>('[data-command]')) {
      const { command, followsLabel } = button.dataset;
      button.disabled = !app.commands.isEnabled(command!);
      if (followsLabel !== undefined) button.lastChild!.textContent = app.commands.label(command!);
    }
    el.hidden = false;
    this.place(editor);
    this.markEnds();
  }

  /** Shows the bar and moves the focus to it. */
  focus(): void {
    this.refresh(true);
    if (this.el.hidden) return;
    const controls = this.controls();
    (controls.find(control => control.tabIndex === 0) ?? controls[1] ?? controls[0])?.focus();
  }

  private get hasFocus(): boolean {
    return this.el.contains(document.activeElement);
  }

  private mayShow(editor: Editor): boolean {
    const { prefs, input, tool, toolId } = this.app;
    const isBusy = input.pointers.size > 0 || input.active || input.pan || input.gesture;
    const isDrawing = editor.textEdit || tool?.isDrawing?.() || toolId === 'artboard';
    return prefs.get('contextualTaskbar') && !isBusy && !isDrawing;
  }

  private hide(): void {
    if (!this.hasFocus) this.el.hidden = true;
  }

  private refreshSoon(): void {
    if (this.timer || this.frame) return;
    this.frame = requestAnimationFrame(() => {
      this.frame = 0;
      this.refresh();
    });
  }

  private refreshAfter(rest: number): void {
    const due = performance.now() + rest;
    if (this.timer && due < this.due) return;
    cancelAnimationFrame(this.frame);
    clearTimeout(this.timer);
    this.frame = 0;
    this.due = due;
    this.timer = window.setTimeout(() => {
      this.timer = 0;
      this.refresh();
    }, rest);
  }

  /** Rebuilds the controls if the kind of selection has changed. */
  private build(editor: Editor): void {
    const { app, el, grip, list, hasFocus } = this;
    const kind = objectKind(editor);
    // Features that load later add more commands.
    const key = `${typeof kind === 'string' ? kind : objectKinds.indexOf(kind)} ${app.commands.commands.size}`;
    if (key === this.key) return;
    this.key = key;
    this.content = barContent(app, kind);
    const make = barButtonMakers(app);
    const extras = (app.taskbarExtras ?? []).map(extra => extra(selectionKindName(editor), make));
    const more = make.button('More options', 'ellipsis', button => this.showOptions(button), {
      text: false,
      menu: true,
    });
    list.replaceChildren();
    appendChildren(list, [this.content.controls, extras]);
    el.replaceChildren(grip, list, more);
    const controls = this.controls();
    setTabStop(controls, controls[1]);
    if (hasFocus) controls[1]?.focus();
  }

  private controls(): HTMLElement[] {
    return [...this.el.querySelectorAll<HTMLElement>(':is(button, input):not(:disabled)')];
  }

  private place(editor: Editor): void {
    const { el, app } = this;
    const room = this.room();
    const pinned = this.dragged ?? app.prefs.get('taskbarPos');
    const { x, y } = pinned ?? this.placeBy(this.selectionIn(room, editor), room);
    const within = (value: number, size: number, length: number, least = EDGE) =>
      Math.round(clamp(value, least, Math.max(least, length - size - EDGE)));
    el.style.left = `${within(x, el.offsetWidth, room.w)}px`;
    el.style.top = `${within(y, el.offsetHeight, room.h, this.belowEditingBar(room))}px`;
  }

  /**
   * Returns the minimum distance from the top, so that the bar doesn't cover the buttons that end in-place
   * editing.
   */
  private belowEditingBar(room: Rect): number {
    const all = this.el.parentElement!.querySelectorAll('.isolation-bar:not([hidden])');
    const bars = [...all].filter(bar => bar.checkVisibility());
    return Math.max(EDGE, ...bars.map(bar => bar.getBoundingClientRect().bottom - room.y + EDGE));
  }

  /** Returns the area available to the bar, without the part that panels cover on phones. */
  private room(): Rect {
    const { left, top, width, height, right, bottom } = this.el.parentElement!.getBoundingClientRect();
    const dock = this.app.dock.el.getBoundingClientRect();
    const covers =
      dock.left < right - COVERED &&
      dock.right > left + COVERED &&
      dock.top > top + COVERED &&
      dock.top < bottom;
    return { x: left, y: top, w: width, h: covers ? dock.top - top : height };
  }

  private selectionIn(room: Rect, editor: Editor): Rect | null {
    const bounds = editor.hasSelection() ? seenBounds(editor) : null;
    const host = this.app.views.get(editor)?.host.getBoundingClientRect();
    if (!bounds || !host) return null;
    const { x, y, w, h } = transformRectBounds(bounds, editor.view.matrix);
    return { x: x + host.left - room.x, y: y + host.top - room.y, w, h };
  }

  /**
   * Returns the position below the selection, or above it if there is no room. Without a selection, at the
   * bottom center.
   */
  private placeBy(selection: Rect | null, room: Rect): Point {
    const { offsetWidth: w, offsetHeight: h } = this.el;
    if (!selection) return { x: (room.w - w) / 2, y: room.h - BOTTOM_GAP - h };
    const x = selection.x + (selection.w - w) / 2;
    const below = selection.y + selection.h + SELECTION_GAP;
    return { x, y: below + h > room.h - EDGE ? selection.y - SELECTION_GAP - h : below };
  }

  private buildGrip(): HTMLButtonElement {
    const grip = iconButton('grip', 'Move task bar', null, { className: 'taskbar-grip' });
    grip.dataset.tip = 'Drag to move the task bar';
    grip.addEventListener('pointerdown', press => {
      if (press.button !== 0) return;
      const from = this.position();
      followPointer(
        grip,
        press,
        ({ clientX, clientY }) => {
          this.dragged = { x: from.x + clientX - press.clientX, y: from.y + clientY - press.clientY };
          if (this.app.editor) this.place(this.app.editor);
        },
        () => {
          if (this.dragged) this.pin(this.position());
          this.dragged = null;
        },
      );
    });
    return grip;
  }

  private position(): Point {
    return { x: this.el.offsetLeft, y: this.el.offsetTop };
  }

  /** Pins the bar to a position, or makes it follow the selection for null. */
  private pin(place: Point | null): void {
    this.app.prefs.set('taskbarPos', place);
  }

  private showOptions(button: HTMLElement): void {
    const { app } = this;
    const isPinned = !!app.prefs.get('taskbarPos');
    const commands: MenuSpec[] = app.editor?.hasSelection()
      ? [
          'edit.copy',
          'edit.cut',
          'edit.duplicate',
          '-',
          'object.bringToFront',
          'object.sendToBack',
          '-',
          'object.hide',
          'object.lock',
          '-',
          'object.transform.move',
          'object.flipH',
          'object.flipV',
        ]
      : ['edit.paste', 'object.unlockAll', 'object.showAll'];
    const entries: MenuSpec[] = [
      ...commands,
      '-',
      { label: 'Show Properties Panel', run: () => app.openPanel('properties') },
      { label: 'Hide Bar', run: () => app.commands.run('window.contextualTaskbar') },
      {
        label: 'Pin Bar Position',
        checked: isPinned,
        run: () => this.pin(isPinned ? null : this.position()),
      },
      { label: 'Reset Bar Position', enabled: isPinned, run: () => this.pin(null) },
    ];
    app.showMenuAt(button, entries, 'Task bar options');
  }

  private onKeyDown(event: KeyboardEvent): void {
    const { key, altKey, shiftKey, target } = event;
    const step = { ArrowUp: -1, ArrowDown: 1 }[key];
    if (key === 'Escape') this.app.canvasHost.focus({ preventScroll: true });
    else if (step && altKey && target === this.grip) {
      const { x, y } = this.position();
      this.pin({ x, y: y + step * (shiftKey ? 20 : 4) });
    } else {
      stepFocus(event, this.controls(), STEPS);
      return;
    }
    event.preventDefault();
    event.stopPropagation();
  }
}
