import { IS_MAC } from '../../base/platform';
import { normalizeShortcut, shortcutFromEvent } from '../commands/shortcuts';
import { isCanvasOrNowhere } from '../ui/is-canvas-or-nowhere';
import { announce } from '../ui/notices/announce';
import { closePopover } from '../ui/popover';
import { topDialog } from '../ui/top-dialog';
import type { App } from './app';
import { leaveKeysToInputMethods } from './composed-keys';
import { heldKeys } from './held-keys';
import { keepFocusPlace } from './keep-focus';
import { keepShortcutsFromBrowser } from './keep-shortcuts';
import { belongsToTarget, keepingPlace } from './key-places';
import { nudge } from './nudge';
import { returnKeysToCanvas } from './return-keys';
import { SELECTION_TOOLS } from './selection-tools';

/** Keys that a tool is asked about before a command that they run, as it is about single letters and signs. */
const TOOL_FIRST = new Set(['Enter', 'Escape', 'Delete', 'Backspace']);
const isSingleKey = ({ key, metaKey, ctrlKey, altKey }: KeyboardEvent) =>
  key.length === 1 && !metaKey && !ctrlKey && !altKey;

/**
 * What changes artwork or selection waits until nothing is being dragged: in the midst of it, it would take away what the
 * hand holds, and end up in the same undo step. Undo gives up the drag.
 */
const RUNS_DURING_DRAG = /^(edit\.undo|panel\..*|view\.(?!makeGuides|releaseGuides).*)$/;

/** Tab leads from one control to the next; keys that only modify the next one would have that wait with them. */
const NEVER_HELD = new Set(['Tab', 'Control', 'Meta', 'Alt', 'Shift']);

/** Who presses their keys may not see what they did. */
const SAID = new Set(['edit.undo', 'edit.redo']);

/** The one place where the keys of the page are handled, once all features have their shortcuts. */
export function installKeyboard(app: App): void {
  indexToolShortcuts(app);
  const untilEnd = { signal: app.ended };
  leaveKeysToInputMethods(app.ended);
  const held = heldKeys(app);
  const press = (event: KeyboardEvent): void => {
    if (!app.root.isConnected || event.defaultPrevented || topDialog()) return;
    const isSettled = held.any ? belongsToTarget(event) : onKeyDown(app, event);
    if (!isSettled && (held.any || !app.isComplete) && !NEVER_HELD.has(event.key)) held.hold(event);
  };
  const release = (event: KeyboardEvent): void => {
    if (!app.root.isConnected) return;
    if (held.any) held.hold(event);
    else onKeyUp(app, event);
  };
  returnKeysToCanvas(app);
  document.addEventListener('keydown', press, untilEnd);
  document.addEventListener('keyup', release, untilEnd);
  followCanvasFocus(app.canvasHost);
  keepShortcutsFromBrowser(app);
  keepFocusPlace(app);
  const releaseKeys = (): void => {
    app.input.spaceDown = false;
    app.input.setTempTool(null);
  };
  window.addEventListener('blur', releaseKeys, untilEnd);
}

/**
 * Browsers show the focus ring as soon as any key is pressed. On the canvas it would come and go with every
 * shortcut, so that it stays away from whoever came there by pointer.
 */
function followCanvasFocus(host: HTMLElement): void {
  const byPointer = () => {
    host.dataset.byPointer = '';
  };
  host.addEventListener('pointerdown', byPointer);
  host.addEventListener('focus', () => host.matches(':focus-visible') || byPointer());
  host.addEventListener('blur', () => delete host.dataset.byPointer);
}

/** Maps the tools' keys to tools; of two with the same key the one registered later wins. */
export function indexToolShortcuts(app: App): void {
  app.toolKeys = new Map();
  for (const { id, shortcut } of app.toolClasses.values())
    if (shortcut) app.toolKeys.set(normalizeShortcut(shortcut), id);
}

/** Each step answers whether the key is settled, and the first that does ends the matter. */
function onKeyDown(app: App, event: KeyboardEvent): boolean {
  if (event.key === 'Escape' && closePopover()) {
    event.preventDefault();
    return true;
  }
  if (app.editor?.textEdit && app.tool?.onKeyDown(event)) {
    event.preventDefault();
    return true;
  }
  if (belongsToTarget(event) || runShortcut(app, event)) return true;
  if (!app.editor) return false;
  if (offerToTools(app, event) || holdSpace(app, event) || holdMod(app, event)) return true;
  if (event.metaKey || event.ctrlKey) return false;
  return nudge(app, event) || leave(app, event) || chooseTool(app, event);
}

/** A disabled command still takes its key, so that it never means something else by surprise. */
function runShortcut(app: App, event: KeyboardEvent): boolean {
  const id = app.commands.match(event);
  if (!id || !isForCanvas(event, app)) return false;
  const tool = app.editor && app.tool;
  const asked = tool && (TOOL_FIRST.has(event.key) || isSingleKey(event) || tool.claimsKey?.(event));
  event.preventDefault();
  if (asked && tool.onKeyDown(event)) return true;
  const run = () => {
    if (SAID.has(id)) announce(app.commands.label(id));
    void app.commands.run(id);
  };
  if (RUNS_DURING_DRAG.test(id)) run();
  else if (!event.repeat || !app.input.active) app.input.afterPress(run);
  return true;
}

function offerToTools(app: App, event: KeyboardEvent): boolean {
  if (!app.input.tempTool?.onKeyDown(event) && !app.tool?.onKeyDown(event)) return false;
  event.preventDefault();
  return true;
}

/** Space brings the hand for as long as it is held, with Mod the zoom tool. */
function holdSpace(app: App, event: KeyboardEvent): boolean {
  if (event.code !== 'Space') return false;
  event.preventDefault();
  const { input } = app;
  if (input.spaceDown) return true;
  input.spaceDown = true;
  const mod = IS_MAC ? event.metaKey : event.ctrlKey;
  input.setTempTool(app.getTool(mod ? 'zoom' : 'hand'));
  if (mod && event.altKey) app.setCanvasCursor('zoom-out');
  return true;
}

/** Mod brings the last selection tool while another kind of tool is in hand. */
function holdMod(app: App, event: KeyboardEvent): boolean {
  if (!isModKey(event)) return false;
  if (!SELECTION_TOOLS.has(app.toolId) && !app.input.spaceDown)
    app.input.setTempTool(app.getTool(app.lastSelectionTool));
  return true;
}

/** Escape also leads from a panel or bar back to the canvas. */
function leave(app: App, event: KeyboardEvent): boolean {
  if (event.key !== 'Escape') return false;
  if (document.activeElement !== document.body) app.canvasHost.focus({ preventScroll: true });
  if (app.commands.isEnabled('object.exitIsolation')) {
    event.preventDefault();
    void app.commands.run('object.exitIsolation');
  } else app.tool?.cancel();
  return true;
}

/** After a click into the canvas, Tab clears the view; whoever came by keyboard moves on with it. */
function isForCanvas({ key, target }: KeyboardEvent, { canvasHost }: App): boolean {
  return key !== 'Tab' || (target === canvasHost && 'byPointer' in canvasHost.dataset);
}

function chooseTool(app: App, event: KeyboardEvent): boolean {
  const id = app.toolKeys.get(shortcutFromEvent(event));
  if (!id) return false;
  event.preventDefault();
  // The other hand is often quicker than the one that draws.
  app.input.afterPress(() => {
    app.setTool(id);
    // People who may only look are told so instead.
    if (app.toolId === id) announce(app.toolClasses.get(id)!.label);
  });
  return true;
}

function onKeyUp(app: App, event: KeyboardEvent): void {
  const { input, tool } = app;
  // Else the browser opens its own menu bar, which takes the next key.
  const { target } = event;
  const isDrawing = isCanvasOrNowhere(target) || keepingPlace(target as HTMLElement);
  if (event.key === 'Alt' && isDrawing) event.preventDefault();
  if (event.code === 'Space' && input.spaceDown) {
    input.spaceDown = false;
    input.setTempTool(null);
    tool?.status();
  } else if (isModKey(event) && input.tempTool && !input.spaceDown) {
    input.setTempTool(null);
    tool?.status();
    tool?.activate();
  }
}

const isModKey = ({ key }: KeyboardEvent) => key === (IS_MAC ? 'Meta' : 'Control');
