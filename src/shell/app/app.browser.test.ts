/*
 * Tests the app shell in a real browser: opening and closing documents, routing keys to tools,
 * commands and controls, notices, and the refresh of the interface. Before each test the page is
 * rebuilt and an app is started with four small tools that record their calls in a shared list.
 * Tests then act on the app through its methods or through dispatched events. Much of the
 * interface is updated in a later frame, so checks of what is displayed wait for frames or poll.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createPath } from '../../core/document/create-node';
import { Preferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { Tool } from '../../editing/gestures/tool';
import { openPopover } from '../ui/popover';
import type { App } from './app';
import { startApp } from './start-app';

const calls: string[] = [];

/** A tool that writes down what it is asked. */
function toolClass(id: string, shortcut = '') {
  return class extends Tool {
    static override readonly id = id;
    static override readonly label = `${id} Tool`;
    static override readonly shortcut = shortcut;
    override activate() {
      calls.push(`${id} on`);
    }
    override deactivate() {
      calls.push(`${id} off`);
    }
    override commit() {
      calls.push(`${id} commit`);
    }
    override cancel() {
      calls.push(`${id} cancel`);
    }
    /**
     * Claims Enter and leaves other keys to the app, which lets a test see whether the tool is
     * asked before a command.
     */
    override onKeyDown(event: KeyboardEvent) {
      return event.key === 'Enter';
    }
  };
}

let app: App;

beforeEach(async () => {
  // The app looks for its elements in the page, so they must exist before it starts.
  document.body.innerHTML =
    '<div id="app" aria-busy="true" style="height: 600px"></div><div id="live-region"></div>';
  const tools = [
    toolClass('selection', 'V'),
    toolClass('pen', 'P'),
    toolClass('hand', 'H'),
    toolClass('zoom', 'Z'),
  ];
  const prefs = new Preferences(null);
  prefs.set('showStartScreen', false);
  app = await startApp({
    prefs,
    install(app) {
      for (const tool of tools) app.registerTool(tool);
    },
    sdkTimeout: 0,
  });
  // Starting the app may already have called a tool, so the record is emptied for the test.
  calls.length = 0;
});
afterEach(() => {
  app.destroy();
  // Dialogs left open by a test would otherwise stay in front of the next one.
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
});

/**
 * Both handles lie on the anchor itself, which makes the segments straight.
 */
const at = (x: number, y: number) => ({ x, y, ix: x, iy: y, ox: x, oy: y });
function draw(editor: Editor): string {
  const id = editor.doc.transact('Line', () =>
    editor.insertDrawn(createPath([at(0, 0), at(100, 50)], false)),
  );
  editor.select([id]);
  return id;
}
/**
 * Waits for two frames: an update that was requested for the next frame has run by the time the
 * second one comes.
 */
const frame = () => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));
const button = (label: string) =>
  vi.waitFor(() => {
    // The error is what makes Vitest try again, so the search repeats until the dialog has
    // appeared.
    const found = [...document.querySelectorAll('dialog button')].find(each => each.textContent === label);
    if (!found) throw new Error(`no button ${label}`);
    return found as HTMLButtonElement;
  });

function key(
  type: 'keydown' | 'keyup',
  code: string,
  init: KeyboardEventInit = {},
  target: Element = app.canvasHost,
) {
  // Derives the key from the code, so "KeyP" gives "p"; codes such as "Slash" need the key passed
  // in. The event must be cancelable, since the tests read from defaultPrevented whether the app
  // has used it.
  const event = new KeyboardEvent(type, {
    code,
    key: code.replace(/^Key/, '').toLowerCase(),
    bubbles: true,
    cancelable: true,
    ...init,
  });
  target.dispatchEvent(event);
  return event;
}

describe('documents', () => {
  test('tabs show name, changes, zoom, colors and view', async () => {
    const editor = app.newDocument();
    editor.view.set({ zoom: 0.6667 });
    draw(editor);
    await frame();
    const tab = app.tabsEl.querySelector('.tab-button')!;
    // The asterisk comes from the unsaved line, and the zoom of 0.6667 is shown with two decimals.
    expect(tab.textContent).toBe('Untitled-1* @ 66.67% (RGB/Preview)');
    expect(document.title).toBe('Untitled-1* - Tessary');
    editor.setViewOption('mode', 'outline');
    await frame();
    expect(tab.textContent).toContain('/Outline)');
    // The tab must have been updated in place. A replaced element would no longer be in the page.
    expect(tab.isConnected).toBe(true);
  });

  test('closing shows the document that takes the tab’s place, then the last, then none', async () => {
    const [first, second, third] = [app.newDocument(), app.newDocument(), app.newDocument()];
    app.activate(second);
    // Closing the second of three shows the third, which moves into its place. Closing that one,
    // now the last, falls back to the first.
    await app.closeDocument();
    expect(app.editor).toBe(third);
    await app.closeDocument();
    expect(app.editor).toBe(first);
    await app.closeDocument();
    expect([app.editor, app.root.classList.contains('no-doc'), app.views.size]).toEqual([null, true, 0]);
    // Numbers aren't used again: after three closed documents the next is the fourth.
    expect(app.newDocument().name).toBe('Untitled-4');
  });

  test('a popover goes with the document that it changes', () => {
    app.newDocument();
    openPopover(app.canvasHost, document.createElement('p'));
    app.newDocument();
    expect(document.querySelector('.popover')).toBeNull();
  });

  test('a closed window follows its document no longer, and the other one does', async () => {
    const first = app.newDocument();
    // Opens a second editor on the same document, so a change in the document concerns both until
    // one is closed.
    const second = app.addDocument(first.doc);
    const heard = vi.fn();
    first.on('doc-change', () => heard('first'));
    second.on('doc-change', () => heard('second'));
    await app.closeDocument(second);
    draw(first);
    // One drawing may send several events, so the set checks only who heard them.
    expect(new Set(heard.mock.calls.flat())).toEqual(new Set(['first']));
  });

  test('what the start screen covers is out of reach; the canvas has the focus once it is back', async () => {
    const editor = app.newDocument();
    editor.select([draw(editor)]);
    app.renderHome = host => host.append(Object.assign(document.createElement('button'), { id: 'back' }));
    app.showHome();
    // The canvas lies under the start screen and must refuse the focus, while the button on the
    // start screen can take it.
    app.canvasHost.focus();
    expect(document.activeElement).not.toBe(app.canvasHost);
    expect([app.editor, app.commands.isEnabled('edit.clear'), app.home.hidden]).toEqual([null, false, false]);
    document.getElementById('back')!.focus();
    app.activate(editor);
    expect(document.activeElement).toBe(app.canvasHost);
  });

  test('unsaved work is asked about, and stays open unless it was saved or given up', async () => {
    const editor = app.newDocument();
    draw(editor);
    // Returning false says that nothing was saved, so choosing Save must leave the document open.
    const save = vi.fn((_app: App, _argument: unknown) => false);
    app.commands.register({ id: 'file.save', label: 'Save', run: save });

    let closing = app.closeDocument();
    (await button('Cancel')).click();
    expect(await closing).toBe(false);
    closing = app.closeDocument();
    (await button('Save')).click();
    expect([await closing, app.editors.length]).toEqual([false, 1]);
    // The command is told which editor to save.
    expect(save.mock.lastCall?.[1]).toEqual({ editor });
    closing = app.closeDocument();
    (await button("Don't Save")).click();
    expect([await closing, app.editors.length]).toEqual([true, 0]);
  });

  test('the description of the selection follows its size', async () => {
    const editor = app.newDocument();
    const id = draw(editor);
    await expect.poll(() => app.canvasDesc.textContent).toContain('100 pt by 50 pt');
    // The selection itself doesn't change here, only the path in it, and the description must
    // still be renewed.
    editor.doc.transact('Scale', () => editor.doc.update(id, { anchors: [at(0, 0), at(200, 50)] }));
    await expect.poll(() => app.canvasDesc.textContent).toContain('200 pt by 50 pt');
  });

  test('the selection is put into words', () => {
    const editor = app.newDocument();
    expect(app.describeSelection()).toBe('No selection');
    const id = draw(editor);
    expect(app.describeSelection()).toBe('Path selected, 100 pt by 50 pt');
    editor.select([id, draw(editor)]);
    expect(app.describeSelection()).toBe('2 objects selected');
  });
});

describe('keys', () => {
  test('choose tools; the one before finishes its work first', () => {
    app.newDocument();
    // Opening a document may activate a tool, so the record is emptied again before the key is
    // pressed.
    calls.length = 0;
    expect(key('keydown', 'KeyP').defaultPrevented).toBe(true);
    // The old tool commits before it is switched off, and only then is the new one switched on. In
    // another order, unfinished work could be lost or reach the wrong tool.
    expect([app.toolId, calls]).toEqual(['pen', ['selection commit', 'selection off', 'pen on']]);
    // Keys typed into a field belong to the field, so V must not choose the selection tool.
    const field = app.root.appendChild(document.createElement('input'));
    key('keydown', 'KeyV', {}, field);
    expect(app.toolId).toBe('pen');
  });

  test('choose a tool only when the drag under way has ended', () => {
    app.newDocument();
    const point = (type: string) =>
      app.canvasHost.dispatchEvent(
        new PointerEvent(type, { pointerId: 1, clientX: 400, clientY: 300, bubbles: true }),
      );
    point('pointerdown');
    key('keydown', 'KeyP');
    // The key is remembered during the drag, and the switch takes place when the pointer is
    // released.
    expect(app.toolId).toBe('selection');
    point('pointerup');
    expect(app.toolId).toBe('pen');
  });

  test('Space lends the hand and Control the selection tool, but not on top of each other', () => {
    app.newDocument();
    app.setTool('pen');
    key('keydown', 'Space', { key: ' ' });
    // Control comes while Space already lends the hand, so it changes nothing, and releasing it
    // doesn't take the hand away.
    key('keydown', 'ControlLeft', { key: 'Control', ctrlKey: true });
    expect(app.input.tempTool?.id).toBe('hand');
    key('keyup', 'ControlLeft', { key: 'Control' });
    key('keyup', 'Space', { key: ' ' });
    expect(app.input.tempTool).toBeNull();
    key('keydown', 'ControlLeft', { key: 'Control', ctrlKey: true });
    expect(app.input.tempTool?.id).toBe('selection');
    key('keyup', 'ControlLeft', { key: 'Control' });
    // The borrowed tool was never the chosen one, so the pen is still in place afterwards.
    expect([app.input.tempTool, app.toolId]).toEqual([null, 'pen']);
  });

  test('a disabled command keeps its key; buttons keep Enter; a tool gets Enter before a command', () => {
    const ran = vi.fn();
    app.commands.register([
      { id: 'off', label: 'Off', shortcut: 'P', enabled: () => false, run: ran },
      { id: 'enter', label: 'Enter', shortcut: 'Enter', run: ran },
    ]);
    app.newDocument();
    // The disabled command has the same key as the pen. It uses up the key, so the event is
    // prevented but the pen isn't chosen.
    expect(key('keydown', 'KeyP').defaultPrevented).toBe(true);
    expect(app.toolId).toBe('selection');
    // The default must remain for a button, as that is how the browser presses it with Enter.
    expect(key('keydown', 'Enter', { key: 'Enter' }, app.themeBtn).defaultPrevented).toBe(false);
    expect(key('keydown', 'Enter', { key: 'Enter' }).defaultPrevented).toBe(true);
    expect(ran).not.toHaveBeenCalled();
  });

  test('Space presses a checkbox, and the arrows choose among radio buttons', async () => {
    const editor = app.newDocument();
    const id = draw(editor);
    const inputs = [
      { type: 'checkbox' },
      { type: 'radio', name: 'r', checked: true },
      { type: 'radio', name: 'r' },
    ].map(options => Object.assign(document.createElement('input'), options));
    app.dock.el.append(...inputs);
    inputs[0].focus();
    // Space checks the box, Tab goes to the radio button that is checked, and the arrow moves the
    // choice to the next one.
    await userEvent.keyboard(' {Tab}{ArrowRight}');
    expect(inputs.map(input => input.checked)).toEqual([true, false, true]);
    // The path is selected, so an arrow key that reached the canvas would have moved it. Its
    // anchors must still be at 0 and 100.
    expect(editor.doc.get(id)).toMatchObject({ anchors: [{ x: 0 }, { x: 100 }] });
  });

  test('X, D and the comma work on fill and stroke', () => {
    const editor = app.newDocument();
    // X turns the focus from the fill to the stroke, so the slash removes the stroke. D then
    // brings back the black one.
    key('keydown', 'KeyX');
    expect(editor.focusPaint).toBe('stroke');
    key('keydown', 'Slash', { key: '/' });
    expect(editor.style.stroke).toBeNull();
    key('keydown', 'KeyD');
    expect(editor.style.stroke).toMatchObject({ color: '#000000' });
  });

  test('Tab clears the view after a click into the canvas, and moves on for who came by keyboard', async () => {
    app.newDocument();
    // A click into the canvas makes Tab hide and show the panels. With the focus on a button, Tab
    // has to move on as usual, or the keyboard couldn't leave it.
    await userEvent.click(app.canvasHost);
    await userEvent.keyboard('{Tab}');
    expect(app.root.classList.contains('hide-panels')).toBe(true);
    await userEvent.keyboard('{Tab}');
    expect(app.root.classList.contains('hide-panels')).toBe(false);
    app.themeBtn.focus();
    await userEvent.keyboard('{Tab}');
    expect(document.activeElement).not.toBe(app.themeBtn);
  });
});

test('a notice is shown once, however often it is given, and can be closed when it offers something', () => {
  const notices = () => [...app.toastHost.children].map(({ textContent }) => textContent);
  for (const _ of [1, 2]) app.notify('Click on a path.');
  app.notify('Fonts are missing.', { action: { label: 'Resolve', run() {} } });
  // The text of the second notice runs into that of its action button. The close button is found
  // by its label and adds no text.
  expect(notices()).toEqual(['Click on a path.', 'Fonts are missing.Resolve']);
  app.toastHost.querySelector<HTMLElement>('[aria-label="Close notice"]')!.click();
  expect(notices()).toEqual(['Click on a path.']);
});

test('the chrome follows many changes with one refresh a frame', async () => {
  const editor = app.newDocument();
  // Lets the refresh caused by opening the document pass, as it would otherwise be counted below.
  await frame();
  const refreshed = vi.fn();
  app.on('chrome', refreshed);
  // Twenty drawings in a row request many refreshes before a frame comes, and these must be merged
  // into one event.
  for (let i = 0; i < 20; i++) draw(editor);
  await frame();
  expect(refreshed).toHaveBeenCalledOnce();
});
