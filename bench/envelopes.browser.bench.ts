/*
 * Measures the script time of a frame while one point of an envelope's mesh is dragged, once over
 * text and once over a picture. Each case builds a document, wraps its nodes in an envelope, waits
 * for the artwork and then moves the point by hand. The limit is 33 ms, about two frames of a
 * display with 60 Hz.
 */
import { it } from 'vitest';
import { createImage } from '../src/core/document/create-node';
import { artworkSettled } from '../src/core/live/settled-artwork';
import { installVectorEffects } from '../src/effects/install';
import { envelopes } from '../src/live/envelope/envelope-grids';
import { makeEnvelope } from '../src/live/envelope/envelope-operations';
import { installEnvelopes } from '../src/live/envelope/install';
import { galleryDocument } from '../test/documents/gallery';
import { words } from '../test/documents/parts';
import { startHand } from '../test/fixtures/hand';
import { onThisMachine, type Ratio, report } from './measure';
import { scriptTime } from './script-time';

const LINE = 'Hamburgefonstiv dreams of bent signs';

it('envelopes', async () => {
  const rows: Ratio[] = [];
  // Seven lines with 32 letters each make 224, not counting spaces.
  const contents = {
    '200 letters': Array.from({ length: 7 }, (_, i) => words(LINE, 40, 60 + 40 * i, {}, { fontSize: 30 })),
    'a photo': [createImage('photo', 120, 80, [5, 0, 0, 4, 40, 40])],
  };
  for (const [name, nodes] of Object.entries(contents)) {
    const doc = await galleryDocument(nodes);
    const hand = await startHand(doc, app => {
      installVectorEffects(app);
      installEnvelopes(app);
    });
    const { app, editor } = hand;
    const ids = nodes.map(({ id }) => id);
    const id = doc.transact('Make', () => makeEnvelope(editor, ids, { mode: 'mesh' }))!;
    // The first artwork has to be ready before the drag, or its creation would be counted among
    // the moves.
    await artworkSettled(doc);
    app.setTool('direct-selection');
    editor.select([id]);
    // The position comes from the envelope's own grid, because the press has to hit the point
    // exactly where it lies.
    const { x, y } = envelopes.gridOf(doc, id)!.points[12];
    hand.press([x, y]);
    const move = (n: number) => hand.move([x + 5 + (n % 50), y + 5 + (n % 31)]);
    await scriptTime(5, move);
    rows.push({
      name: `scripts of a frame while a point of a grid over ${name} is dragged, against 33 ms`,
      ms: await scriptTime(40, move),
      baseline: onThisMachine(33),
      bound: 1,
    });
    hand.release([x, y]);
    hand.close();
  }
  report('Envelopes', rows);
});
