import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { drawLine, openApp } from '../../test/fixtures/open-app';
import { SharedRoom } from '../../test/fixtures/shared-room';
import { Document } from '../core/document/document';
import { serializeRoomState } from '../engines/sharing/room-state';
import type { App } from '../shell/app/app';
import { CollabService } from './collab-service';
import { CollabSession } from './session/collab-session';

const PLACE = { room: 'r' };
let room: SharedRoom;
let app: App;

beforeEach(async () => {
  room = new SharedRoom();
  room.answer('ben', { op: 'create', state: Document.create().toJSON() });
  app = await start();
});
afterEach(() => app.destroy());

/** Anna's page. */
async function start(): Promise<App> {
  const opened = await openApp(app => {
    app.collab = new CollabService(app, room.transportOf('anna'));
  });
  opened.user = { uuid: 'anna', username: 'anna' };
  return opened;
}

/** Ben, at another computer. */
async function enterAsBen() {
  const user = { uuid: 'ben', username: 'ben' };
  const session = new CollabSession({ transport: room.transportOf('ben'), room: 'r', user, timers: false });
  const doc = Document.fromJSON(serializeRoomState(await session.join()));
  session.bind(doc);
  return { session, doc };
}

it('opens a shared document once, and follows role and end of access', async () => {
  const editor = await app.collab!.open(PLACE);
  expect([await app.collab!.open(PLACE), app.editors.length]).toEqual([editor, 1]);
  const session = app.collab!.sessionOf(editor)!;
  const id = drawLine(editor);
  editor.select([id]);
  await session.flush();
  expect([Object.keys(room.shown.nodes).includes(id), editor.doc.dirty]).toEqual([true, false]);
  room.roles.set('anna', 'viewer');
  await session.sync();
  expect([editor.doc.readOnly, editor.selection.size]).toEqual([true, 0]);
  // Another window of the document stays connected when the first one is closed.
  const second = app.addDocument(editor.doc, { file: editor.file });
  await app.closeDocument(editor);
  const told: unknown[] = [];
  app.collab!.on('change', window => void told.push(window));
  room.roles.set('anna', 'removed');
  await session.sync();
  expect([second.doc.readOnly, second.doc.dirty, second.file]).toEqual([false, true, null]);
  expect(new Set(told)).toEqual(new Set([second]));
  expect(document.body.textContent).toContain('This tab is now your own unsaved copy.');
});

it('leaves the owner their file, and everybody what was drawn last', async () => {
  const editor = app.newDocument();
  editor.file = { kind: 'cirrane', name: 'Poster.tessary', path: '/anna/Poster.tessary' };
  const session = await app.collab!.share(editor);
  const ben = await enterAsBen();
  const last = ben.doc.transact('Draw', () => ben.doc.addLayer('Last').id);
  await ben.session.flush();
  await app.collab!.stop(editor);
  expect([editor.doc.has(last), editor.file.name, session.closed]).toEqual([true, 'Poster.tessary', true]);
  expect(app.collab!.sessionOf(editor)).toBeNull();
});

it('keeps what was drawn offline when its tab is closed, and sends it at the next start', async () => {
  const editor = await app.collab!.open(PLACE);
  room.isAway = true;
  const id = drawLine(editor);
  await app.collab!.sessionOf(editor)!.flush();
  await app.collab!.outbox.write(app.collab!.sessionOf(editor)!);
  await app.closeDocument(editor, { force: true });
  // The document can be opened again, still offline.
  const again = await app.collab!.open(PLACE);
  const second = drawLine(again);
  await app.collab!.sessionOf(again)!.flush();
  await vi.waitFor(async () => expect(await app.collab!.outbox.abandoned('anna')).toEqual([]));
  await app.collab!.outbox.write(app.collab!.sessionOf(again)!);
  await app.closeDocument(again, { force: true });
  room.isAway = false;
  await app.collab!.sendUnsent();
  expect(Object.keys(room.shown.nodes)).toEqual(expect.arrayContaining([id, second]));
  expect(await app.collab!.outbox.abandoned('anna')).toEqual([]);
});

it('opens as a copy what was drawn offline by somebody who has no access any more', async () => {
  const editor = await app.collab!.open(PLACE);
  room.isAway = true;
  const id = drawLine(editor);
  await app.collab!.sessionOf(editor)!.flush();
  await app.collab!.outbox.write(app.collab!.sessionOf(editor)!);
  await app.closeDocument(editor, { force: true });
  Object.assign(room, { isAway: false });
  room.roles.set('anna', 'removed');
  // The page handles the unsent changes while its address opens the room.
  const [copy] = await Promise.all([app.collab!.open(PLACE), app.collab!.sendUnsent()]);
  expect(app.editors).toEqual([copy]);
  expect([copy.doc.has(id), copy.doc.dirty, copy.name]).toEqual([true, true, 'Poster (my changes)']);
  await vi.waitFor(async () => expect(await app.collab!.outbox.abandoned('anna')).toEqual([]));
});
