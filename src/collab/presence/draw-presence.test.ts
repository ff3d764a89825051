/*
 * Checks the outline of a selected text by recording the points that drawPresence passes to
 * lineTo. The context, editor and session are minimal objects with just the members this path
 * through the code needs.
 */
import { expect, it } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createText } from '../../core/document/create-node';
import type { Editor } from '../../core/editor/editor';
import type { CollabSession } from '../session/collab-session';
import { drawPresence } from './draw-presence';

it('outlines a text that somebody else has selected where its frame stands', () => {
  const doc = drawing(createText('Soup', 50, 60, { id: 'menu', kind: 'area', width: 100, height: 40 }));
  const traced: [number, number][] = [];
  const context = {
    beginPath() {},
    closePath() {},
    stroke() {},
    lineTo: (x: number, y: number) => traced.push([x, y]),
  } as unknown as CanvasRenderingContext2D;
  // Screen and document coordinates are the same here, so the expected corners follow from the
  // frame: 50 + 100 = 150 across and 60 + 40 = 100 down.
  const view = { toScreen: (x: number, y: number) => ({ x, y }), width: 0, height: 0 };
  // The pointer is too far away to be drawn.
  const state = { selection: ['menu'], cursor: { x: -99, y: 0 } };
  // Having a cursor also rules out the name tag at the selection, for which this context lacks the
  // methods.
  const session = { participants: () => [{ state }] } as unknown as CollabSession;
  drawPresence(context, { doc, view } as unknown as Editor, session);
  expect(traced).toEqual([
    [50, 60],
    [150, 60],
    [150, 100],
    [50, 100],
  ]);
});
