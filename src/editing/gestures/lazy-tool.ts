import { loadOnce, MISSING_PART_ADVICE } from '../../base/load-once';
import type { ToolEvent } from '../../core/editor/tool-event';
import { pressAgain } from './press-again';
import { Tool, type ToolClass, type ToolHost } from './tool';

/** The properties of a tool that are needed before its module is loaded. */
export interface ToolDescription {
  id: string;
  label: string;
  icon: string;
  /** One key with optional `Shift` and `Alt`. */
  shortcut?: string;
  /** Shown in the status bar; alternatives are joined by " | ". */
  hint?: string;
  /** The cursor until the tool sets another one. */
  cursor?: string;
  /** Keys with a special meaning in this tool. By default those that change the size of a brush. */
  ownKeys?: readonly string[];
}

/**
 * Returns a tool class whose module is loaded on first use. Pointer and key events that arrive earlier are
 * replayed once the module is loaded. The loaded class doesn't need its own `id`, `label` and so on.
 */
export function lazyTool(
  { shortcut = '', hint = '', cursor = 'crosshair', ownKeys = ['[', ']'], ...names }: ToolDescription,
  fetch: () => Promise<new (app: ToolHost) => Tool>,
): ToolClass {
  const described = { ...names, shortcut, hint, cursor };
  const late = loadOnce(async () => Object.assign(await fetch(), described));

  class LazyTool extends AwaitedTool {
    protected override readonly ownKeys = ownKeys;

    constructor(app: ToolHost) {
      super(app);
      // biome-ignore lint/correctness/noConstructorReturn: once the module is here nothing needs to stand in for it
      if (late.value) return new late.value(app) as LazyTool;
      late().then(
        RealTool => {
          const real = new RealTool(app);
          this.handOver(real);
          // A later feature may have registered another class in the meantime.
          const latest = app.toolClasses.get(this.id);
          if (latest && latest !== this.constructor && app.tools.get(this.id) === real)
            app.registerTool(latest);
        },
        () => this.giveUp(),
      );
    }
  }
  return Object.assign(LazyTool, described);
}

const MODIFIERS = /^(Shift|Control|Alt|Meta)/;

/** Stands in for a tool while its module loads, and records its events. */
class AwaitedTool extends Tool {
  private real: Tool | null = null;
  private held: ((tool: Tool) => unknown)[] = [];
  private lastHover: ToolEvent | null = null;
  protected readonly ownKeys: readonly string[] = [];

  /** The recorded events belong to the document that is open now. */
  override commit(): void {
    this.held = [];
  }

  override isBehind(): boolean {
    return !this.real && this.held.length > 0;
  }

  /** The first stroke is drawn before another tool takes over. */
  override postpone(next: () => void): boolean {
    if (!this.isBehind()) return false;
    this.later(next);
    return true;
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

  /** Keys that follow a recorded press belong to what the press starts, for example a text. */
  override claimsKey(): boolean {
    return this.isBehind();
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

  /** Replaces this stand-in by the real tool, even in the middle of a drag. */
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
    // Panels may show settings that only the real tool has.
    if (app.tool === real) app.dock.update();
    // The key that holds a temporary tool was pressed after the recorded ones.
    const temporary = app.input?.tempTool;
    if (temporary && temporary !== real) app.input.tempTool = null;
    // A replayed key may switch tools. The remaining events then go to the new tool.
    for (const run of this.held.splice(0)) run((!app.input?.tempTool && app.tool) || real);
    if (temporary) app.input.tempTool = temporary;
    if (lastHover && !app.input?.active) real.onHover(lastHover);
    this.overlay();
  }

  protected giveUp(): void {
    const { app } = this;
    if (app.tool === this) this.activate();
    // The next instance loads the module again.
    if (app.tools.get(this.id) === this) app.tools.delete(this.id);
    app.notify(`The ${this.label} could not be loaded. ${MISSING_PART_ADVICE}`, { error: true });
  }

  /** Dispatches a recorded key again. */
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
    if (this.app.tool === this) this.setCursor('progress');
  }
}
