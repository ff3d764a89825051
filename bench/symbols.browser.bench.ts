import { it } from 'vitest';
import { seededRandom } from '../src/base/random';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import { makeInstance } from '../src/core/document/symbol-records';
import { rotateMatrix, translateMatrix } from '../src/core/geometry/matrix';
import { polygonAnchors } from '../src/core/geometry/shapes';
import { editSymbol } from '../src/symbols/editing/edit-symbol';
import { installSymbols } from '../src/symbols/install';
import { createSymbol } from '../src/symbols/model/symbol-store';
import { setPanelSymbols } from '../src/symbols/symbol-selection';
import { startHand } from '../test/fixtures/hand';
import { bestTime, onThisMachine, type Ratio, report } from './measure';

const FRAME = 16.7;
const hue = (i: number) => `#${((i * 2654435761) >>> 8).toString(16).padStart(6, '0').slice(-6)}`;

/** Creates a map with instances of a symbol that contains `paths` paths. */
function map(instances: number, paths: number, turned: boolean, opacity = 1): Document {
  const doc = Document.create({ width: 1000, height: 700 });
  const random = seededRandom(7);
  doc.transact('Prepare', () => {
    const { id } = createSymbol(doc, { name: 'Tree' });
    for (let i = 0; i < paths; i++)
      doc.insert(
        createPath(polygonAnchors(random() * 12, random() * 12, 1 + random(), 5), true, {
          fill: { type: 'solid', color: hue(i) },
          strokeWidth: 0.1,
        }),
        id,
      );
    const places = Array.from({ length: instances }, () => {
      const matrix = turned ? rotateMatrix(random() * 360) : translateMatrix(0, 0);
      [matrix[4], matrix[5]] = [random() * 980, random() * 680];
      return { node: makeInstance(id, matrix, { opacity }), descendants: [] };
    });
    doc.insertAll(places, doc.layers[0].id);
  });
  return doc;
}

it('symbols', async () => {
  const rows: Ratio[] = [];
  for (const turned of [false, true]) {
    const doc = map(5000, 200, turned);
    const hand = await startHand(doc, installSymbols);
    const { editor, app } = hand;
    const renderer = app.views.get(editor)!;
    const shown = () => {
      renderer.renderNow();
      renderer.actx.getImageData(0, 0, 1, 1);
    };
    const how = turned ? ', each turned differently' : '';
    shown();
    rows.push({
      name: `5,000 instances of 200 paths drawn anew${how}, against three frames`,
      ms: await bestTime(() => {
        renderer.invalidate();
        shown();
      }),
      baseline: onThisMachine(3 * FRAME),
      bound: 1,
    });
    const [part] = doc.get(doc.get('symbols')!.children![0])!.children!;
    let n = 0;
    rows.push({
      name: `The same after one of the paths has changed${how}, against three frames`,
      ms: await bestTime(() => {
        doc.transact('Recolor', () => doc.update(part, { fill: { type: 'solid', color: hue(n++) } }));
        shown();
      }),
      baseline: onThisMachine(3 * FRAME),
      bound: 1,
    });
    rows.push({
      name: `A frame of panning over them${how}, against a frame`,
      ms: await bestTime(() => {
        editor.view.set({ panX: editor.view.panX + 3 });
        editor.viewChanged();
        shown();
      }),
      baseline: onThisMachine(FRAME),
      bound: 1,
    });
    editSymbol(app, doc.layers[0].children![0]);
    rows.push({
      name: `One of the paths changes while the symbol is edited in the drawing${how}, against three frames`,
      ms: await bestTime(() => {
        doc.transact('Recolor', () => doc.update(part, { fill: { type: 'solid', color: hue(n++) } }));
        shown();
      }),
      baseline: onThisMachine(3 * FRAME),
      bound: 1,
    });
    hand.close();
  }
  for (const tool of ['shifter', 'scruncher', 'sizer', 'spinner', 'stainer', 'screener'])
    rows.push(await strokeOver(tool));
  report('Symbols', rows);
});

/** Measures a movement of a pressed symbol tool, including the frame that shows it. */
async function strokeOver(tool: string): Promise<Ratio> {
  const doc = map(2000, 20, true, 0.7);
  const { app, editor, press, move, release, close } = await startHand(doc, installSymbols);
  const renderer = app.views.get(editor)!;
  app.prefs.set('symbolismOptions', { diameter: 150 });
  app.setTool(`symbol-${tool}`);
  editor.select(doc.layers[0].children!);
  setPanelSymbols(editor, [doc.get('symbols')!.children![0]]);
  let x = 100;
  press([x, 300]);
  const ms = await bestTime(() => {
    move([(x += 4), 300]);
    renderer.renderNow();
    renderer.actx.getImageData(0, 0, 1, 1);
  }, 25);
  release([x, 300]);
  close();
  return {
    name: `A step of the ${tool} among 2,000 instances of 20 paths, against 40 ms`,
    ms,
    baseline: onThisMachine(40),
    bound: 1,
  };
}
