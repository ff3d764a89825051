import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { drawLine, openApp } from '../../../test/fixtures/open-app';
import { SharedRoom } from '../../../test/fixtures/shared-room';
import { Document } from '../../core/document/document';
import type { App } from '../../shell/app/app';
import { CollabService } from '../collab-service';
import { collabStatusChip } from './collab-bar';
import { installPresenceOverlay } from './install';

let room: SharedRoom;
let app: App;

beforeEach(async () => {
  room = new SharedRoom();
  room.answer('ben', { op: 'create', state: Document.create().toJSON() });
  app = await openApp(app => {
    app.collab = new CollabService(app, room.transportOf('anna'));
    app.commands.register({ id: 'file.invite', label: 'Invite', run() {} });
    installPresenceOverlay(app);
  });
  app.user = { uuid: 'anna', username: 'anna' };
});
afterEach(() => app.destroy());

const open = () => app.collab!.open({ room: 'r' });
const buttons = () => [...app.collabBar!.querySelectorAll('button')].map(({ textContent }) => textContent);

it('shows four of the others, all more behind one button, and ends following when the view is moved', async () => {
  const state = { view: { x: 0, y: 0, w: 100, h: 100 } };
  room.roster = ['Eve', 'Ben', 'Cem', 'Dan', 'Flo'].map(name => {
    return { session: name, uuid: name, username: name, role: 'editor', review: false, state };
  });
  const editor = await open();
  await vi.waitFor(() => expect(buttons()).toEqual(['B', 'C', 'D', 'E', '+1', 'Share']));

  app.collab!.follow(editor, 'Ben');
  expect(app.collab!.followed(editor)).toBe('Ben');
  editor.view.set({ panX: editor.view.panX + 50 });
  editor.viewChanged();
  expect(app.collab!.followed(editor)).toBeNull();
});

it('tells what is still on this device alone', async () => {
  const editor = await open();
  const session = app.collab!.sessionOf(editor)!;
  expect(collabStatusChip(session)?.text).toBe('Live');
  room.isAway = true;
  drawLine(editor);
  expect(collabStatusChip(session)?.text).toBe('Saving');
  await session.flush();
  expect(collabStatusChip(session)?.text).toBe('Offline: changes kept on this device');
  room.isAway = false;
});

it('says that a guest of a crowded drawing sees changes later, until somebody leaves', async () => {
  room.isCrowded = true;
  const editor = await open();
  const session = app.collab!.sessionOf(editor)!;
  const shown = () => app.collabBar!.querySelector('.collab-status')?.textContent;
  await vi.waitFor(() => expect(shown()).toBe('Connected'));
  drawLine(editor);
  await session.flush();
  expect(room.log).toHaveLength(1);
  room.isCrowded = false;
  await session.presence!.checkIn();
  await vi.waitFor(() => expect(shown()).toBe('Live'));
});
