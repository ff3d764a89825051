import { expect, it, vi } from 'vitest';
import { Document } from '../core/document/document';
import { Preferences } from '../core/document/preferences';
import { Editor } from '../core/editor/editor';
import { ViewFollower } from './follow-view';
import type { CollabSession } from './session/collab-session';

it('shows what the other one sees, and ends when two follow each other', () => {
  vi.useFakeTimers();
  const editor = new Editor(Document.create(), new Preferences(null));
  editor.view.set({ width: 400, height: 400 });
  const view = { x: 100, y: 100, w: 200, h: 100 };
  const others = new Map<string, { state: object }>([['ben', { state: { view } }]]);
  const session = { sessionId: 'anna', presence: { others } } as unknown as CollabSession;
  const follower = new ViewFollower(editor, session, 'ben');
  // A view of 200 by 100 fits the canvas of 400 by 400 at a zoom of min(400 / 200, 400 / 100) = 2.
  expect([follower.apply(), editor.view.zoom]).toEqual([null, 2]);
  // Ben follows somebody who follows Anna. Anna followed first, so she stops.
  vi.advanceTimersByTime(3000);
  others.set('cleo', { state: { following: 'anna' } });
  others.set('ben', { state: { view: { ...view, w: 400 }, following: 'cleo' } });
  // The zoom stays 2 although Ben's view is now 400 wide, since circles are detected before
  // anything is fitted.
  expect([follower.apply(), editor.view.zoom]).toEqual(['circle', 2]);
  // A new follower first gives the others time to stop.
  expect(new ViewFollower(editor, session, 'ben').apply()).toBeNull();
  others.delete('ben');
  expect(follower.apply()).toBe('left');
  vi.useRealTimers();
});
