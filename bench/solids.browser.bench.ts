import { expect, it, vi } from 'vitest';
import { createText } from '../src/core/document/create-node';
import { CHAR_DEFAULTS } from '../src/core/document/node-defaults';
import { generateLive } from '../src/core/live/generate-live';
import { holdStep } from '../src/editing/operations/held-step';
import { installVectorEffects } from '../src/effects/install';
import { installGeometryFeatures } from '../src/geometry/install';
import { installThreeD } from '../src/live/threed/install';
import { changeThreeD } from '../src/live/threed/threed-actions';
import { threeDKindDefaults } from '../src/live/threed/threed-effect';
import { installType } from '../src/type/install';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { onThisMachine, type Ratio, report } from './measure';
import { scriptTime } from './script-time';

it('solids', async () => {
  const rows: Ratio[] = [];
  for (const bevel of ['none', 'chamfer', 'round']) {
    const effects = [threeDKindDefaults('extrude', { bevel })];
    const char = { ...CHAR_DEFAULTS, fontSize: 120 };
    const word = createText('Typography', 100, 300, { id: 'word', char, effects });
    const hand = await startHand(drawing(word), app => {
      installType(app);
      installGeometryFeatures(app);
      installVectorEffects(app);
      installThreeD(app);
    });
    const { app, editor } = hand;
    editor.select(['word']);
    const count = () => generateLive(editor.doc, editor.doc.get('word')).items.length;
    await vi.waitFor(() => expect(count()).toBeGreaterThan(100), { timeout: 20_000 });

    holdStep();
    const turn = (n: number) => changeThreeD(app, { rotX: 18 + (n % 20), rotY: -40 + 2 * (n % 40) }, true);
    await scriptTime(5, turn);
    const faces = count();
    rows.push({
      name: `scripts of a frame while ten letters with the bevel "${bevel}" are turned (${faces} faces), against 33 ms`,
      ms: await scriptTime(40, turn),
      baseline: onThisMachine(33),
      bound: 1,
    });
    const ms = await scriptTime(1, () => window.dispatchEvent(new PointerEvent('pointerup')));
    rows.push({
      name: `the final picture (${count()} faces), against 200 ms`,
      ms,
      baseline: onThisMachine(200),
      bound: 1,
    });
    hand.close();
  }
  report('Solids', rows);
});
