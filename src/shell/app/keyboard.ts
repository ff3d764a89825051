import { IS_MAC } from '../../base/platform';
import { normalizeShortcut, shortcutFromEvent } from '../commands/shortcuts';
import { announce } from '../ui/notices/announce';
import { closePopover } from '../ui/popover';
import { topDialog } from '../ui/top-dialog';
import type { App } from './app';
import { leaveKeysToInputMethods } from './composed-keys';
import { heldKeys } from './held-keys';
import { keepFocusPlace } from './keep-focus';
import { keepShortcutsFromBrowser } from './keep-shortcuts';
import { belongsToTarget, keepKeysOnCanvas } from './key-places';
import { nudge } from './nudge';
import { keepRepeatsInPlace } from './repeated-keys';
import { SELECTION_TOOLS } from './selection-tools';

/** The tool handles these keys before commands do. The same applies to single characters. */
const TOOL_FIRST = new Set(['Enter', 'Escape', 'Delete', 'Backspace']);
const isSingleKey = ({ key, metaKey, ctrlKey, altKey }: KeyboardEvent) =>
  key.length === 1 && !metaKey && !ctrlKey && !altKey;

/**
 * Commands that can run during a drag. All others wait until it ends, because they could remove the dragged
 * objects or join the undo step of the drag. Undo cancels the drag.
 */
const RUNS_DURING_DRAG = /^(edit\.undo|panel\..*|view\.(?!makeGuides|releaseGuides).*)$/;

/** Keys that are never held back: Tab moves the focus, and modifiers would delay the next key. */
const NEVER_HELD = new Set(['Tab', 'Control', 'Meta', 'Alt', 'Shift']);

/** Commands that are announced to screen readers when run by their shortcut. */
const SAID = new Set(['edit.undo', 'edit.redo']);

/**
 * Installs the keyboard handlers of the page. Must run after the features have registered their shortcuts.
 */
export function installKeyboard(app: App): void {
  indexToolShortcuts(app);
  const untilEnd = { signal: app.ended };
  keepRepeatsInPlace(app.ended);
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
  keepKeysOnCanvas(app);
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

/** Hides the focus ring of the canvas after a click. Browsers would otherwise show it with every shortcut. */
function followCanvasFocus(host: HTMLElement): void {
  const byPointer = () => {
    host.dataset.byPointer = '';
  };
  host.addEventListener('pointerdown', byPointer);
  host.addEventListener('focus', () => host.matches(':focus-visible') || byPointer());
  host.addEventListener('blur', () => delete host.dataset.byPointer);
}

/** Maps shortcuts to tools. If two tools have the same shortcut, the last one wins. */
export function indexToolShortcuts(app: App): void {
  app.toolKeys = new Map();
  for (const { id, shortcut } of app.toolClasses.values())
    if (shortcut) app.toolKeys.set(normalizeShortcut(shortcut), id);
}

/** Passes the key to one handler after the other until one returns true. */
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

/** A disabled command still consumes its key, so that the key never does something unexpected. */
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

/** Space activates the Hand tool while it is held, with Mod the Zoom tool. */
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

/** Mod activates the last selection tool while it is held. */
function holdMod(app: App, event: KeyboardEvent): boolean {
  if (!isModKey(event)) return false;
  if (!SELECTION_TOOLS.has(app.toolId) && !app.input.spaceDown)
    app.input.setTempTool(app.getTool(app.lastSelectionTool));
  return true;
}

/** Escape returns the focus to the canvas, then exits isolation mode or cancels the tool's work. */
function leave(app: App, event: KeyboardEvent): boolean {
  if (event.key !== 'Escape') return false;
  if (document.activeElement !== document.body) app.canvasHost.focus({ preventScroll: true });
  if (app.commands.isEnabled('object.exitIsolation')) {
    event.preventDefault();
    void app.commands.run('object.exitIsolation');
  } else app.tool?.cancel();
  return true;
}

/** After a click into the canvas, Tab hides the panels. For keyboard users it moves the focus. */
function isForCanvas({ key, target }: KeyboardEvent, { canvasHost }: App): boolean {
  return key !== 'Tab' || (target === canvasHost && 'byPointer' in canvasHost.dataset);
}

function chooseTool(app: App, event: KeyboardEvent): boolean {
  const id = app.toolKeys.get(shortcutFromEvent(event));
  if (!id) return false;
  event.preventDefault();
  // The key can be pressed before the drag has ended.
  app.input.afterPress(() => {
    app.setTool(id);
    // `setTool` can be refused, for example for viewers.
    if (app.toolId === id) announce(app.toolClasses.get(id)!.label);
  });
  return true;
}

function onKeyUp(app: App, event: KeyboardEvent): void {
  const { input, tool } = app;
  // Otherwise Alt opens the browser's menu bar, which takes the next key.
  if (event.key === 'Alt') event.preventDefault();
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
