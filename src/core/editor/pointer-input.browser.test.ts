/*
 * Feeds synthetic DOM events to a `PointerInput` that works on an actual `Editor`, and checks
 * which tool calls, cursor changes, menus and view moves result. Before each test the host,
 * editor, app and input are built anew, and a fake clock is set back. `send` takes canvas
 * positions and dispatches on the host, the logging tool writes what arrives to `log`, and `wait`
 * lets time pass. The tests then compare the whole log, so an unexpected extra call fails them
 * just like a missing one. Positions in the log are document coordinates, except those of menus,
 * which are window coordinates.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import type { Tool } from '../../editing/gestures/tool';
import type { App } from '../../shell/app/app';
import { createGroup } from '../document/create-node';
import { Preferences } from '../document/preferences';
import { Editor } from './editor';
import { PointerInput } from './pointer-input';
import { passedSamples, type ToolEvent } from './tool-event';

let host: HTMLElement;
let editor: Editor;
let input: PointerInput;
/** Ends the listeners on the page, which would hear the pointers of the next test. */
let leaving: AbortController;
/**
 * The tools look this variable up with each call, so a test may put in a fresh array halfway and
 * keep its tools.
 */
let log: string[];
/** Milliseconds since the page was opened, for events and timers. */
let now: number;

/**
 * These hooks get a `ToolEvent`, so they can log a position. The log drops the leading `on`.
 */
const HOOKS = ['onPointerDown', 'onPointerMove', 'onPointerUp', 'onDoubleClick', 'onHover'] as const;

/**
 * Returns a tool that only logs its calls. `name` goes in front of each entry and needs its own
 * trailing space, as in `'temp '`; the tool of the app has an empty name, so its entries start
 * with the hook.
 */
function loggingTool(name: string, cursor = 'default'): Tool {
  const hooks = HOOKS.map(hook => [
    hook,
    ({ x, y }: ToolEvent) => log.push(`${name}${hook.slice(2)} ${x},${y}`),
  ]);
  // Logged without a position and with the plain hook name, for example `hand deactivate`.
  const others = ['cancel', 'activate', 'deactivate'].map(hook => [hook, () => log.push(`${name}${hook}`)]);
  // Whatever the place, the hit is `inner`, so menu tests don't depend on where the artwork lies.
  return { cursor, hitAt: () => editor.doc.get('inner'), ...Object.fromEntries([...hooks, ...others]) };
}

beforeEach(() => {
  // Only timeouts are faked. `performance.now` is mocked separately, so that `wait` can keep both
  // in step.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Must be above 0, since a last click at time 0 means that there is none, and a first click at 0
  // could never start a double click.
  now = 5000;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  log = [];
  host = document.createElement('div');
  Object.assign(host.style, {
    position: 'fixed',
    left: '100px',
    top: '50px',
    width: '400px',
    height: '300px',
  });
  document.body.append(host);
  const doc = drawing([createGroup([], { id: 'group' }), rectPath('inner', 0, 0, 10, 10)]);
  editor = new Editor(doc, new Preferences(null));
  // With this view, a document coordinate is (x - 10) / 2 and (y - 20) / 2. The canvas position
  // 30,40 used by many tests is thus 10,10 in the log.
  editor.view.set({ zoom: 2, panX: 10, panY: 20, width: 400, height: 300 });
  // Has just the members that these tests reach, hence the cast below. Tests swap the tool or add
  // `getTool` by changing this object, which `input.app` refers to.
  const app = {
    editor,
    tool: loggingTool(''),
    prefs: editor.prefs,
    views: new Map([[editor, { host }]]),
    setCanvasCursor: (cursor: string) => log.push(`cursor ${cursor}`),
    showContextMenu: (x: number, y: number) => log.push(`menu ${x},${y}`),
  };
  leaving = new AbortController();
  input = new PointerInput(app as unknown as App, host, leaving.signal);
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  // The key and release listeners sit on the document, so removing the host alone would leave them
  // active.
  leaving.abort();
  host.remove();
});

/** Sends an event at a position of the canvas. Touches use their finger as `pointerId`. */
function send(type: string, x: number, y: number, init: PointerEventInit & WheelEventInit = {}): void {
  // `init` comes last, so a test can override any default, such as the pointer's type and id.
  const all = {
    bubbles: true,
    cancelable: true,
    clientX: 100 + x,
    clientY: 50 + y,
    pointerType: 'mouse',
    pointerId: 1,
    ...init,
  };
  const event = type === 'wheel' ? new WheelEvent(type, all) : new PointerEvent(type, all);
  // `timeStamp` is read-only and follows the real clock. An own property hides it, so that pauses
  // measured between events agree with `wait`.
  Object.defineProperty(event, 'timeStamp', { value: now });
  host.dispatchEvent(event);
}

/**
 * Advances the clock and the timers together: double clicks compare event times, whereas touch
 * delay and long press use timeouts. The clock goes first, so a callback already sees the time at
 * the end of the wait.
 */
function wait(ms: number): void {
  now += ms;
  vi.advanceTimersByTime(ms);
}

const finger = (pointerId: number) => ({ pointerType: 'touch', pointerId });

test('a drag reaches the tool in document coordinates, a hover only without a drag', () => {
  send('pointermove', 10, 20);
  send('pointerdown', 30, 40);
  send('pointermove', 50, 40);
  // Another pointer neither moves the drag nor hovers while it lasts.
  send('pointermove', 90, 90, { pointerId: 7 });
  // A press keeps the tool it began with, so the release below is still logged without `temp`.
  input.setTempTool(loggingTool('temp '));
  send('pointerup', 50, 40);
  expect(log).toEqual(['Hover 0,0', 'PointerDown 10,10', 'PointerMove 20,10', 'PointerUp 20,10']);
});

test('a drag tells every place that the pen has passed, and how hard it was pressed', () => {
  const pen = { pointerType: 'pen', pressure: 0.2 };
  const at = (x: number, pressure: number) =>
    new PointerEvent('pointermove', { ...pen, clientX: 100 + x, clientY: 90, pressure });
  const passed: number[][] = [];
  input.app.tool!.onPointerMove = event => {
    for (const { x, y, pressure } of passedSamples(event)) passed.push([x, y, pressure]);
  };
  send('pointerdown', 30, 40, pen);
  // The single move reports two positions, and both must arrive, each with its own pressure.
  send('pointermove', 70, 40, { ...pen, coalescedEvents: [at(50, 0.5), at(70, 0.75)] });
  // Pressing a key meanwhile must not count as a movement.
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Shift', shiftKey: true }));
  // The third entry comes from the key: its call carries no samples, so it counts once, at the
  // last position with the pen's own pressure. That 0.2 needs `closeTo` because events store
  // pressure in single precision, which holds 0.5 and 0.75 exactly.
  expect(passed).toEqual([
    [20, 10, 0.5],
    [30, 10, 0.75],
    [30, 10, expect.closeTo(0.2)],
  ]);
});

test('two quick clicks at one place are a double click, the third starts afresh', () => {
  // Each pair is the position of a click and the pause after it. The second click is 4 pixels and
  // 300 ms from the first, within the limits of 6 and 400. It uses up the pair, so the third is a
  // plain press that the fourth completes. The fifth follows a finished pair again, and the sixth
  // is 26 pixels away.
  for (const [x, pause] of [
    [30, 300],
    [34, 300],
    [34, 300],
    [34, 500],
    [34, 100],
    [60, 0],
  ]) {
    send('pointerdown', x, 40);
    send('pointerup', x, 40);
    wait(pause);
  }
  const presses = log.filter(entry => !entry.startsWith('PointerUp')).map(entry => entry.split(' ')[0]);
  expect(presses).toEqual([
    'PointerDown',
    'DoubleClick',
    'PointerDown',
    'DoubleClick',
    'PointerDown',
    'PointerDown',
  ]);
});

test('a tool whose presses count apart gets no double click', () => {
  Object.assign(input.app.tool!, { pressesApart: true });
  // No time passes between these presses, so only `pressesApart` keeps them from being a double
  // click.
  for (const type of ['pointerdown', 'pointerup', 'pointerdown', 'pointerup']) send(type, 30, 40);
  expect(log.filter(entry => /Down|Double/.test(entry))).toEqual(Array(2).fill('PointerDown 10,10'));
});

test('clicks with two tools are no double click', () => {
  for (const name of ['a ', 'b ']) {
    // The last click remembers its tool object, and a different one makes the next press a first
    // click.
    Object.assign(input.app, { tool: loggingTool(name) });
    for (const type of ['pointerdown', 'pointerup']) send(type, 30, 40);
  }
  expect(log.filter(entry => /Down|Double/.test(entry))).toEqual([
    'a PointerDown 10,10',
    'b PointerDown 10,10',
  ]);
});

test('a second drag from the same place is no double click', () => {
  for (const _ of 'ab') {
    send('pointerdown', 30, 40);
    // Moving 30 pixels clears the time of the last click, so the next press can't complete a pair
    // although it comes 100 ms later at the same place.
    send('pointermove', 60, 40);
    send('pointerup', 60, 40);
    wait(100);
  }
  expect(log.filter(entry => /Down|Double/.test(entry))).toEqual(Array(2).fill('PointerDown 10,10'));
});

test('a quick second press that moves is a drag from where it began', () => {
  send('pointerdown', 30, 40);
  send('pointerup', 30, 40);
  wait(100);
  send('pointerdown', 30, 40);
  // 3 pixels are less than the double-click distance of 6, so the press is still held back. The
  // next move, 20 pixels from the start, delivers it with its original position, then the move
  // itself.
  send('pointermove', 33, 40);
  send('pointermove', 50, 40);
  send('pointerup', 50, 40);
  // The first two entries belong to the click before.
  expect(log.slice(2)).toEqual(['PointerDown 10,10', 'PointerMove 20,10', 'PointerUp 20,10']);
});

test('nothing comes between a drag and its end', () => {
  const pen = { pointerType: 'pen', pointerId: 5 };
  // The palm lands before the pen, and again while it draws.
  send('pointerdown', 200, 200, finger(2));
  send('pointerdown', 30, 40, pen);
  send('pointerdown', 220, 200, finger(3));
  send('pointermove', 250, 220, finger(3));
  send('pointermove', 50, 40, pen);
  send('pointerdown', 90, 90);
  send('contextmenu', 90, 90, { button: 2 });
  send('pointerup', 90, 90);
  send('pointerup', 250, 220, finger(3));
  send('pointerup', 50, 40, pen);
  expect(log).toEqual(['PointerDown 10,10', 'PointerMove 20,10', 'PointerUp 20,10']);
  // The palm and the pen must not have been taken for two fingers, which would zoom.
  expect(editor.view.zoom).toBe(2);
});

test('a drag goes on when another button is let go, also beside the canvas', () => {
  send('pointerdown', 30, 40);
  // `buttons: 1` says that the main button is still down, so the press goes on and its pointer is
  // followed across the page.
  send('lostpointercapture', 30, 40, { buttons: 1 });
  send('pointermove', 50, 40, { buttons: 1 });
  const at = { bubbles: true, pointerId: 1, clientX: 170, clientY: 90 };
  // Dispatched on the body, outside the host, where only the capturing listener of the document
  // hears it. Window position 170,90 is 70,40 on the canvas, hence 30,10.
  document.body.dispatchEvent(new PointerEvent('pointerup', at));
  expect(log).toEqual(['PointerDown 10,10', 'PointerMove 20,10', 'PointerUp 30,10']);
});

test('a press ends where its release comes, and be that in the dialog that it has opened', () => {
  const dialog = document.createElement('dialog');
  document.body.append(dialog);
  send('pointerdown', 30, 40);
  dialog.showModal();
  dialog.dispatchEvent(
    new PointerEvent('pointerup', { bubbles: true, pointerId: 1, clientX: 130, clientY: 90 }),
  );
  dialog.remove();
  // Had the release been missed, the old press would still be active and this one would be
  // ignored.
  send('pointerdown', 90, 80);
  expect(log).toEqual(['PointerDown 10,10', 'PointerUp 10,10', 'PointerDown 40,30']);
});

test('a drag whose pointer is taken away is canceled', () => {
  send('pointerdown', 30, 40);
  // No button is pressed here, so the loss cancels the press. The release and second loss that
  // follow find the pointer already forgotten and do nothing.
  send('lostpointercapture', 30, 40);
  send('pointerup', 30, 40);
  send('lostpointercapture', 30, 40);
  expect(log).toEqual(['PointerDown 10,10', 'cancel']);
});

test.each([
  ['the middle button', { button: 1 }, false],
  ['the main button while Space is held', { button: 0 }, true],
])('%s pans', (_name, button, space) => {
  input.spaceDown = space;
  send('pointerdown', 30, 40, button);
  send('pointermove', 50, 25, button);
  send('pointerup', 50, 25, button);
  // The pointer moves by 20,-15 window pixels, which are added to the pan of 10,20 regardless of
  // zoom.
  expect([editor.view.panX, editor.view.panY]).toEqual([30, 5]);
  expect(log).toEqual(['cursor grabbing', 'cursor default']);
});

test('after a pen, a single touch is the hand that holds it; its other end erases', () => {
  const pen = { pointerType: 'pen', pointerId: 5 };
  Object.assign(input.app, { getTool: (id: string) => loggingTool(`${id} `) });
  for (const type of ['pointerdown', 'pointerup']) send(type, 30, 40, { ...pen, button: 5 });
  // Laying the eraser down activates the current tool again, after the eraser's own `deactivate`.
  expect(log.at(-1)).toBe('activate');
  send('pointerdown', 30, 40, pen);
  send('pointerup', 30, 40, pen);
  const tap = (): void => {
    send('pointerdown', 50, 40, finger(2));
    wait(100);
    send('pointerup', 50, 40, finger(2));
  };
  tap();
  const presses = () => log.filter(entry => /Down/.test(entry));
  // The tap lasts longer than the touch delay, yet comes within 1500 ms of the pen, so it adds no
  // press.
  expect(presses()).toEqual(['eraser PointerDown 10,10', 'PointerDown 10,10']);
  // Together with the 100 ms of the first tap, 1600 ms have passed since the pen was lifted, so
  // the next tap counts.
  wait(1500);
  tap();
  expect(presses()).toHaveLength(3);
});

test('the hand beside a pen neither leads on nor ends what that pans', () => {
  const pen = { pointerType: 'pen', pointerId: 5 };
  send('pointerdown', 100, 100, { ...pen, button: 1 });
  send('pointerdown', 300, 200, finger(2));
  send('pointermove', 320, 200, finger(2));
  expect([editor.view.panX, editor.view.panY]).toEqual([10, 20]);
  // The finger was never registered as pressed, so its cancel must not end the pan of the pen.
  send('pointercancel', 320, 200, finger(2));
  send('pointermove', 120, 85, pen);
  expect([editor.view.panX, editor.view.panY]).toEqual([30, 5]);
});

test('a tap reaches the tool as press and release', () => {
  send('pointerdown', 10, 20, finger(2));
  // Shorter than the delay of 90 ms. The release then delivers the held press first and itself
  // right after.
  wait(50);
  expect(log).toEqual([]);
  send('pointerup', 10, 20, finger(2));
  expect(log).toEqual(['PointerDown 0,0', 'PointerUp 0,0']);
});

test('a touch that moves or waits reaches the tool from where it began', () => {
  send('pointerdown', 10, 20, finger(2));
  // 3 pixels stay within the slop of 4. The later move to 10 pixels exceeds it and releases the
  // press without waiting for the timer.
  send('pointermove', 13, 20, finger(2));
  expect(log).toEqual([]);
  send('pointermove', 20, 20, finger(2));
  send('pointerup', 20, 20, finger(2));
  send('pointerdown', 100, 20, finger(3));
  wait(90);
  expect(log).toEqual(['PointerDown 0,0', 'PointerMove 5,0', 'PointerUp 5,0', 'PointerDown 45,0']);
});

// Without a pause the first touch is still held back and its tool never hears of it. After 100 ms
// it has been delivered, so the second finger has to cancel it.
test.each([
  ['at once', 0, []],
  ['later', 100, ['PointerDown 45,40', 'cancel']],
])('a second finger %s pans and zooms', (_name, pause, calls) => {
  // The document point midway between the fingers. It must stay under their center, which moves
  // from 150,100 to 160,120, while their distance grows from 100 to 200 and doubles the zoom.
  const under = editor.view.toDoc(150, 100);
  send('pointerdown', 100, 100, finger(2));
  wait(pause);
  send('pointerdown', 200, 100, finger(3));
  send('pointermove', 60, 120, finger(2));
  send('pointermove', 260, 120, finger(3));
  expect(editor.view.zoom).toBeCloseTo(4);
  expect(editor.view.toScreen(under.x, under.y).x).toBeCloseTo(160);
  expect(editor.view.toScreen(under.x, under.y).y).toBeCloseTo(120);
  send('pointerup', 260, 120, finger(3));
  // The finger that is left must neither zoom, pan nor draw.
  send('pointermove', 90, 150, finger(2));
  send('pointerup', 90, 150, finger(2));
  expect(log).toEqual(calls);
  expect(editor.view.zoom).toBeCloseTo(4);
});

test.each([
  ['a second finger', 'pointerdown', finger(3)],
  ['a pen', 'pointerdown', { pointerType: 'pen', pointerId: 5 }],
  ['the platform', 'pointercancel', finger(2)],
])('what a touch has deselected is selected again when %s makes it none', (_name, type, by) => {
  editor.select(['inner']);
  // Only touches deselect, because the pen in the second case goes on to press the same tool,
  // which would clear the restored selection.
  input.app.tool!.onPointerDown = ({ pointerType }) => pointerType === 'touch' && editor.clearSelection();
  send('pointerdown', 200, 200, finger(2));
  wait(100);
  expect(editor.selection.size).toBe(0);
  send(type, 100, 100, by);
  expect([...editor.selection]).toEqual(['inner']);
});

test('a long press opens the menu once; a finger that has moved opens none', () => {
  send('pointerdown', 10, 20, finger(2));
  // The press is delivered after 90 ms, then canceled when the long press fires at 550 ms.
  wait(550);
  // Browsers may send their own menu event after a long press. It falls within the suppression
  // time and must not open a second menu.
  send('contextmenu', 10, 20);
  send('pointermove', 80, 20, finger(2));
  send('pointerup', 10, 20, finger(2));
  expect(log).toEqual(['PointerDown 0,0', 'cancel', 'menu 110,70']);
  // The tool hits `inner`, but the menu selects the group that `selectionTarget` returns for it.
  expect([...editor.selection]).toEqual(['group']);
  log = [];
  wait(2000);
  send('pointerdown', 10, 20, finger(4));
  wait(100);
  // 20 pixels exceed the long-press slop of 8, which stops the timer before the wait below runs
  // past 550 ms.
  send('pointermove', 30, 20, finger(4));
  wait(1000);
  expect(log).toEqual(['PointerDown 0,0', 'PointerMove 10,0']);
});

test('the menu opens on what it was opened over, and keeps a selection that holds it', () => {
  send('pointerdown', 10, 20, { button: 2 });
  send('contextmenu', 10, 20, { button: 2 });
  expect([...editor.selection]).toEqual(['group']);
  // The target `group` is already selected, so opening the menu leaves the other object selected
  // too.
  editor.select(['group', 'inner']);
  send('contextmenu', 10, 20, { button: 2 });
  expect(editor.selection.size).toBe(2);
  expect(log).toEqual(['menu 110,70', 'menu 110,70']);
});

test('an abandoned pointer cancels the drag', () => {
  send('pointerdown', 10, 20);
  send('pointercancel', 10, 20);
  send('pointerup', 10, 20);
  send('pointermove', 10, 20);
  // The late release is ignored, and the move after it is a hover since no press is active.
  expect(log).toEqual(['PointerDown 0,0', 'cancel', 'Hover 0,0']);
});

test('the wheel scrolls or zooms', () => {
  // Starts each turn from the same view and returns zoom and pan rounded to two decimals.
  const turn = (init: WheelEventInit, zoomWithWheel = false) => {
    editor.prefs.values.zoomWithWheel = zoomWithWheel;
    editor.view.set({ zoom: 2, panX: 10, panY: 20 });
    send('wheel', 110, 20, init);
    const { zoom, panX, panY } = editor.view;
    return [zoom, panX, panY].map(value => Math.round(value * 100) / 100);
  };
  // The zoom is 2 · exp(0.25) ≈ 2.57. Ctrl with a delta below 50 uses the rate 0.01, so 25 gives
  // the same exponent as 100 at 0.0025. The pointer at 110,20 is over the document point 50,0, so
  // panX becomes 110 - 50 · 2.568 ≈ -18.4 and panY stays.
  const halfIn = [2.57, -18.4, 20];
  expect(turn({ deltaY: 30, deltaX: 5 })).toEqual([2, 5, -10]);
  // Three lines of 16 pixels each scroll by 48.
  expect(turn({ deltaY: 3, deltaMode: WheelEvent.DOM_DELTA_LINE })).toEqual([2, 10, -28]);
  expect(turn({ deltaY: 30, shiftKey: true })).toEqual([2, -20, 20]);
  expect(turn({ deltaY: -100, ctrlKey: true })).toEqual(halfIn);
  expect(turn({ deltaY: -25, ctrlKey: true })).toEqual(halfIn);
  expect(turn({ deltaY: -100 }, true)).toEqual(halfIn);
  expect(turn({ deltaY: 30, altKey: true }, true)).toEqual([2, 10, -10]);
  expect(turn({ deltaY: 30, shiftKey: true }, true)).toEqual([2, -20, 20]);
});

test('a temporary tool takes the place of the current one until the key is released', () => {
  const hand = loggingTool('hand ', 'grab');
  input.setTempTool(hand);
  // Key repeat may pass the same tool again. It must not be activated twice.
  input.setTempTool(hand);
  send('pointerdown', 10, 20);
  // Comes during the press, so the hand stays until the release and only then is deactivated.
  input.setTempTool(null);
  send('pointerup', 10, 20);
  expect(log).toEqual([
    'hand activate',
    'cursor grab',
    'hand PointerDown 0,0',
    'hand PointerUp 0,0',
    'hand deactivate',
    'cursor default',
  ]);
});

test('pressing or releasing a modifier during a drag counts at once', () => {
  const shifts: boolean[] = [];
  input.app.tool!.onPointerMove = ({ shift }) => shifts.push(shift);
  const press = (type: string, key: string, shiftKey: boolean) =>
    document.dispatchEvent(new KeyboardEvent(type, { key, shiftKey }));
  send('pointerdown', 30, 40);
  // Without a move so far there is no position to repeat, so this key adds nothing.
  press('keydown', 'Shift', true);
  send('pointermove', 50, 40);
  press('keydown', 'Shift', true);
  press('keydown', 'a', true);
  press('keyup', 'Shift', false);
  send('pointerup', 50, 40);
  press('keydown', 'Shift', true);
  // False comes from the move itself, true from Shift pressed after it, and false from letting go.
  // The letter is no modifier, and the last Shift comes after the release.
  expect(shifts).toEqual([false, true, false]);
});
