import { loadOnce, MISSING_PART_ADVICE } from '../../base/load-once';
import type { ToolEvent } from '../../core/editor/tool-event';
import { pressAgain } from './press-again';
import { Tool, type ToolClass, type ToolHost } from './tool';

/** What the program shows of a tool before its module is here. */
export interface ToolDescription {
  id: string;
  label: string;
  icon: string;
  /** One key with optional `Shift` and `Alt`. */
  shortcut?: string;
  /** Shown in the status bar; alternatives are joined by " | ". */
  hint?: string;
  /** The cursor until the tool sets its own. */
  cursor?: string;
  /** Keys that mean something else with this tool than with others. */
  ownKeys?: readonly string[];
}

/**
 * A tool whose module is fetched on first use. Its class, which needs no names of its own, is as good as there from
 * the start: what is pressed and dragged before it arrives is done as soon as it has.
 */
export function lazyTool(
  { shortcut = '', hint = '', cursor = 'crosshair', ownKeys = [], ...names }: ToolDescription,
  fetch: () => Promise<new (app: ToolHost) => Tool>,
): ToolClass {
  const described = { ...names, shortcut, hint };
  const late = loadOnce(async () => Object.assign(await fetch(), described));

  class LazyTool extends AwaitedTool {
    override cursor = cursor;
    protected override readonly ownKeys = ownKeys;

    constructor(app: ToolHost) {
      super(app);
      // biome-ignore lint/correctness/noConstructorReturn: once the module is here nothing needs to stand in for it
      if (late.value) return new late.value(app) as LazyTool;
      late().then(
        RealTool => this.handOver(new RealTool(app)),
        () => this.giveUp(),
      );
    }
  }
  return Object.assign(LazyTool, described);
}

const MODIFIERS = /^(Shift|Control|Alt|Meta)/;

/** Stands in for a tool that is on its way, and keeps what it is asked to do. */
class AwaitedTool extends Tool {
  private real: Tool | null = null;
  private held: ((tool: Tool) => unknown)[] = [];
  private lastHover: ToolEvent | null = null;
  protected readonly ownKeys: readonly string[] = [];

  override activate(): void {
    this.setCursor(this.cursor);
    this.status();
  }

  /** What was pressed for it is given up by whoever goes on to another tool. */
  override deactivate(): void {
    this.held = [];
  }

  override onPointerDown(event: ToolEvent): void {
    this.later(tool => tool.onPointerDown(event));
  }

  override onPointerMove(event: ToolEvent): void {
    this.later(tool => tool.onPointerMove(event));
  }

  override onPointerUp(event: ToolEvent): void {
    this.later(tool => tool.onPointerUp(event));
  }

  override onDoubleClick(event: ToolEvent): void {
    this.later(tool => tool.onDoubleClick(event));
  }

  override onHover(event: ToolEvent): void {
    this.lastHover = event;
  }

  /** What is pressed after a held press is meant for what that begins, such as a text, or undoes it. */
  override claimsKey(): boolean {
    return !this.real && this.held.length > 0;
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (this.real) return this.real.onKeyDown(event);
    if (MODIFIERS.test(event.key)) return false;
    const isOwn = this.ownKeys.includes(event.key) && !event.ctrlKey && !event.metaKey;
    if (!isOwn && !this.claimsKey() && !this.isEnterOnCanvas(event)) return false;
    this.later(() => this.pressAgain(event));
    return true;
  }

  override openOptions(): void {
    this.later(tool => tool.openOptions?.());
  }

  override editText(id: string, event: ToolEvent): void {
    this.later(tool => tool.editText?.(id, event));
  }

  override drawOverlay(...overlay: Parameters<Tool['drawOverlay']>): void {
    this.real?.drawOverlay(...overlay);
  }

  override cancel(): void {
    this.held = [];
    this.real?.cancel();
  }

  /** Puts the real tool in the place of this one, also in the middle of a drag. */
  protected handOver(real: Tool): void {
    const { app, lastHover } = this;
    this.real = real;
    if (app.tools.get(this.id) === this) app.tools.set(this.id, real);
    if (app.editor?.tool === this) app.editor.tool = real;
    if (app.input?.tempTool === this) app.input.tempTool = real;
    const press = app.input?.active;
    if (press?.tool === this) press.tool = real;
    if (app.tool !== real && app.input?.tempTool !== real) return;
    real.activate();
    // Panels show settings that only the real tool has.
    if (app.tool === real) app.dock.update();
    // A key may put another tool in hand, which the rest is meant for.
    for (const run of this.held.splice(0)) run((!app.input?.tempTool && app.tool) || real);
    if (lastHover && !app.input?.active) real.onHover(lastHover);
    this.overlay();
  }

  protected giveUp(): void {
    const { app } = this;
    // The next one that is made fetches the module again.
    if (app.tools.get(this.id) === this) app.tools.delete(this.id);
    app.notify(`The ${this.label} could not be loaded. ${MISSING_PART_ADVICE}`, { error: true });
  }

  /** Has a key do whatever it does now. */
  private pressAgain(event: KeyboardEvent): void {
    const { canvasHost } = this.app;
    pressAgain(event, canvasHost);
    canvasHost.dispatchEvent(new KeyboardEvent('keyup', event));
  }

  private get label(): string {
    return (this.constructor as typeof Tool).label;
  }

  private later(run: (tool: Tool) => unknown): void {
    if (this.real) {
      run(this.real);
      return;
    }
    this.held.push(run);
  }
}
