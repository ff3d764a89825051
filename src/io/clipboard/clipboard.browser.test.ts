import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawLine, openApp } from '../../../test/fixtures/open-app';
import { slowEffect } from '../../../test/fixtures/slow-effect';
import { createGroup, createText } from '../../core/document/create-node';
import type { Editor } from '../../core/editor/editor';
import { registerLiveKind } from '../../core/live/live-kinds';
import { clipboardStore } from '../../editing/operations/clipboard-hooks';
import { fileFormats } from '../../files/file-formats';
import type { App } from '../../shell/app/app';
import { editingCommands } from '../../tools/commands/editing-commands';
import { clipboardWords, textClipboardText } from '../../type/editing/text-clipboard';
import { installIO } from '../install';
import { installReadableFormats } from '../readable-formats';

let app: App;
let editor: Editor;
/** Stands for the system's clipboard, which no test may take from its user. */
let system: Record<string, Blob>;
/**
 * While true, the mocked calls reject with `NotAllowedError`, as a browser does when it denies
 * access.
 */
let isBlocked: boolean;

beforeEach(async () => {
  system = {};
  isBlocked = false;
  const refuse = () => {
    if (isBlocked) throw new DOMException('No', 'NotAllowedError');
  };
  vi.spyOn(navigator.clipboard, 'write').mockImplementation(async ([item]) => {
    refuse();
    // An item may hold promises for its blobs. `system` changes once all of them are there, so a
    // copy that fails leaves the earlier content in place.
    const types = await Promise.all(item.types.map(async type => [type, await item.getType(type)] as const));
    system = Object.fromEntries(types);
  });
  vi.spyOn(navigator.clipboard, 'writeText').mockImplementation(async () => refuse());
  vi.spyOn(navigator.clipboard, 'read').mockImplementation(async () => {
    refuse();
    // `ClipboardItem` throws when it gets no formats, so `system` must hold something before a
    // paste reads it.
    return [new ClipboardItem(system)];
  });
  app = await openApp(opened => {
    opened.commands.register(editingCommands());
    installIO(opened);
    installReadableFormats(opened);
  });
  app.newText = async text => createText(text, 0, 0);
  editor = app.newDocument({ width: 300, height: 200 });
});

afterEach(() => {
  app.destroy();
  vi.restoreAllMocks();
  // Assigns to the existing object, since other modules hold a reference to it.
  Object.assign(clipboardStore, { data: null, words: '', isAhead: false });
});

/** Has somebody else place the files of one format. */
const placing = (name: string) => vi.spyOn(fileFormats.find(format => format.name === name)!, 'place');
const text = (words: string) => new Blob([words], { type: 'text/plain' });
/**
 * Texts appear as their words and other leaves as their type. Groups don't show up.
 */
const objects = () => editor.doc.leaves().map(node => (node.type === 'text' ? node.text : node.type));

/** Copies the selection and waits until the system has it. */
async function copy(): Promise<string> {
  await app.commands.run('edit.copy');
  return (await system['text/plain']?.text()) ?? '';
}

test('other programs get a copy as SVG, and the program its own objects', async () => {
  editor.select([
    drawLine(editor),
    editor.doc.transact('Text', () => editor.insertDrawn(createText('Hi', 9, 9))),
  ]);
  const svg = await copy();
  // The comment with the stamp must come before the drawing, since it marks the copy as the
  // program's own.
  expect(svg).toMatch(
    /^<\?xml[^>]*>\n<!--tessary-clip:\d+-->\n<svg [\s\S]*<path [\s\S]*>Hi<\/text>\n<\/svg>\n$/,
  );
  expect(svg).not.toContain('<title>');
  await app.commands.run('edit.paste');
  // The originals stay, so the pasted line and text come after them.
  expect(objects()).toEqual(['path', 'Hi', 'path', 'Hi']);
  expect(textClipboardText(svg)).toBe('Hi');

  // The copy reaches the system while its words are asked for.
  clipboardStore.isAhead = true;
  // The promise is awaited after the flag is cleared, so the call starts in one state and ends in
  // the other.
  const words = clipboardWords();
  clipboardStore.isAhead = false;
  expect(await words).toBe('Hi');
});

test('what is cut reaches other programs with all that it generates', async () => {
  // Returns the same child twice, so one line must be written as two paths.
  registerLiveKind('twice', { generate: (_, { children }) => ({ items: [children![0], children![0]] }) });
  const id = drawLine(editor);
  editor.doc.transact('Repeat', () => {
    editor.doc.update(id, { effects: [slowEffect(50, 20)] });
    const group = editor.insertDrawn(createGroup([], { live: { kind: 'twice' } }));
    editor.doc.move(id, group);
    editor.select([group]);
  });
  // The cut takes the nodes out of the document while the slow effect may still be at work, so the
  // SVG has to be made from the copied records.
  await app.commands.run('edit.cut');
  const svg = await system['text/plain']?.text();
  expect(svg?.match(/<path/g)).toHaveLength(2);
  // Accepts widths from 50 to 59 and heights from 20 to 29, in line with the numbers given to the
  // effect. The artwork must therefore be finished before its bounds are taken.
  expect(svg).toMatch(/ width="5\d" height="2\d"/);
});

test('whatever was copied last is what is pasted', async () => {
  editor.select([drawLine(editor)]);
  await copy();
  system = { 'text/plain': text('Words from\r\nelsewhere') };
  await app.commands.run('edit.paste');
  // The line break from Windows arrives as a single line feed.
  expect(objects()).toEqual(['path', 'Words from\nelsewhere']);
  const [pasted] = editor.selectedNodes();
  expect(pasted).toMatchObject({ type: 'text', kind: 'point' });

  // A system that takes nothing can't have anything newer.
  isBlocked = true;
  editor.select([drawLine(editor, 50)]);
  await copy();
  // Reading works again, but `system` still holds the earlier words. The refused write is the sign
  // that the program's copy is newer, so a path is pasted.
  isBlocked = false;
  await app.commands.run('edit.paste');
  expect(objects().at(-1)).toBe('path');
  // Words from the system count as outdated while the program's copy is ahead of them.
  expect(textClipboardText('older words')).toBe('');
});

test('the keys paste what the browser hands over', async () => {
  const press = () => {
    const event = new KeyboardEvent('keydown', { key: 'v', ctrlKey: true, bubbles: true, cancelable: true });
    app.canvasHost.dispatchEvent(event);
    return event.defaultPrevented;
  };
  const handOver = (words: string, type = 'text/plain') => {
    const clipboardData = new DataTransfer();
    clipboardData.setData(type, words);
    app.canvasHost.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    );
  };
  // The key press must not be canceled, because the browser would then send no paste event.
  expect(press()).toBe(false);
  handOver('Keyed in');
  await expect.poll(objects).toEqual(['Keyed in']);
  // Without an answer from the browser, the program's own copy is pasted.
  editor.select([drawLine(editor)]);
  await copy();
  // No paste event follows this press, so the paste has to come from the program itself after a
  // while.
  press();
  await expect.poll(objects).toEqual(['Keyed in', 'path', 'path']);
  // The program's own copy is there when the next key is pressed, which may be Undo.
  handOver(await system['text/plain'].text());
  // Checked without polling: the objects must be there as soon as the event returns, or the undo
  // below would take back an earlier step.
  expect(objects()).toEqual(['Keyed in', 'path', 'path', 'path']);
  editor.doc.undo();
  // The event only names drawings. They may come with a picture of them.
  const type = 'image/svg+xml';
  const drawing = new Blob(['<svg xmlns="http://www.w3.org/2000/svg"><rect width="9" height="9"/></svg>'], {
    type,
  });
  // Nine zero bytes are no readable PNG, so the path expected below can only come from the
  // drawing.
  system = { 'image/png': new Blob([new Uint8Array(9)], { type: 'image/png' }), [type]: drawing };
  handOver('', type);
  // Undo left three objects, and the rectangle is the fourth.
  await expect.poll(objects).toEqual(['Keyed in', 'path', 'path', 'path']);
});

test('without the system’s clipboard, the command pastes what was copied in the program, and says so', async () => {
  const notify = vi.spyOn(app, 'notify');
  editor.select([drawLine(editor)]);
  await copy();
  // Blocked after the copy, so the system has it but can't be asked for it.
  isBlocked = true;
  await app.commands.run('edit.paste');
  expect(objects()).toEqual(['path', 'path']);
  expect(notify.mock.lastCall![0]).toContain('Ctrl+V');
  // Set directly, as if words had been copied inside a text. They are pasted in place of the line
  // copied before.
  clipboardStore.words = 'Copied from a text';
  await app.commands.run('edit.paste');
  expect(objects().at(-1)).toBe('Copied from a text');
});

test('the marked text that the middle button pastes on Linux stays out of the drawing', async () => {
  const pointer = (type: string, button: number) =>
    app.canvasHost.dispatchEvent(new PointerEvent(type, { button, bubbles: true, cancelable: true }));
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'Marked');
  const paste = () =>
    app.canvasHost.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    );
  // Button 1 is the middle one. The paste that follows it is ignored, until a press of another
  // button shows that the next one is meant.
  pointer('pointerdown', 1);
  pointer('pointerup', 1);
  paste();
  pointer('pointerdown', 0);
  pointer('pointerup', 0);
  // Replaces the earlier words in the same object, which `paste` wraps in a new event.
  clipboardData.setData('text/plain', 'Pasted');
  paste();
  await expect.poll(objects).toEqual(['Pasted']);
});

test('a drawing from another program becomes artwork', async () => {
  // The fill is an entity from the document type, so it gives red only if the text is parsed as
  // XML with its declarations.
  const drawing = `<!DOCTYPE svg [<!ENTITY red "#ff0000">]>
    <svg xmlns="http://www.w3.org/2000/svg"><rect width="9" height="9" fill="&red;"/></svg>`;
  system = { 'text/plain': text(drawing) };
  await app.commands.run('edit.paste');
  expect(editor.selectedNodes()).toMatchObject([{ type: 'group', name: '' }]);
  expect(editor.doc.leaves()).toMatchObject([{ type: 'path', fill: { color: '#ff0000' } }]);
});

test('SVG and files from elsewhere are placed, once somebody can read them', async () => {
  const seen: string[] = [];
  placing('SVG').mockImplementation(async (_, to, file) => {
    seen.push(await file.text());
    return drawLine(to);
  });
  system = { 'text/html': new Blob(['<p><svg viewBox="0 0 1 1"><path/></svg> </p>'], { type: 'text/html' }) };
  await app.commands.run('edit.paste');
  // The reader gets the `svg` element alone, without the paragraph and the space around it.
  expect(seen).toEqual(['<svg viewBox="0 0 1 1"><path/></svg>']);
  expect(objects()).toEqual(['path']);

  // What can't be placed isn't replaced by what was copied before.
  const foreign = system;
  editor.select([drawLine(editor)]);
  await copy();
  // The copy has overwritten `system`, so the foreign content is put back to be the newest again.
  system = foreign;
  placing('SVG').mockResolvedValue(null);
  await app.commands.run('edit.paste');
  // One path is from the first paste and one was drawn for the copy. A third would mean that the
  // paste fell back on the program's own copy.
  expect(objects()).toEqual(['path', 'path']);
});

test('words of office programs win over the picture of them, and long texts are cut', async () => {
  const picture = new Blob([new Uint8Array(9)], { type: 'image/png' });
  const html = (markup: string) => new Blob([markup], { type: 'text/html' });
  const placed = placing('PNG').mockImplementation(async (_, to) => drawLine(to));
  system = {
    'text/plain': text('A letter '.repeat(20)),
    'text/html': html('<p>A letter</p>'),
    'image/png': picture,
  };
  await app.commands.run('edit.paste');
  expect(editor.selectedNodes()).toMatchObject([{ type: 'text', kind: 'point' }]);
  // Here the HTML holds just an image, so the plain text is merely its address and the picture is
  // placed.
  system = {
    'text/plain': text('https://a.b/c.png'),
    'text/html': html('<img src="c.png">'),
    'image/png': picture,
  };
  await app.commands.run('edit.paste');
  // Counts both pastes: the letter before must not have placed its picture.
  expect(placed).toHaveBeenCalledOnce();
  const notify = vi.spyOn(app, 'notify');
  // Six characters times 5,000 make 30,000, which is above the limit of 20,000.
  system = { 'text/plain': text('words '.repeat(5000)) };
  await app.commands.run('edit.paste');
  expect(notify).toHaveBeenCalledWith('Only the first 20,000 characters were pasted.');
});
