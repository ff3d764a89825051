import { it } from 'vitest';
import { createText } from '../src/core/document/create-node';
import type { TextNode } from '../src/core/document/node';
import type { StyleAttrs, TextStyle } from '../src/core/document/text-types';
import { installType } from '../src/type/install';
import { installTypography } from '../src/typography/install';
import { StyleEdit } from '../src/typography/styles/options/style-edit';
import { documentStyles, storeStyles } from '../src/typography/styles/text-styles';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { onThisMachine, report } from './measure';

const COUNT = 500;
const WORDS = 'Nobody notices good typography, everybody is wearied by the other kind of it.';

/** Creates different captions that cover the canvas. Each has its own records, as after loading a file. */
function captions(): TextNode[] {
  return Array.from({ length: COUNT }, (_, i) =>
    createText(`${i} ${WORDS.slice(i % 20)}`, (i % 25) * 60, Math.floor(i / 25) * 34, {
      id: `text${i}`,
      kind: 'area',
      width: 56,
      height: 32,
    }),
  );
}

it('previews a changed paragraph style', async () => {
  const hand = await startHand(drawing(...captions()), app => {
    installType(app);
    installTypography(app);
  });
  const { app, editor } = hand;
  const { doc } = editor;
  const style: TextStyle = { id: 'caption', name: 'Caption', basedOn: null, attrs: { fontSize: 5 } };
  const lists = documentStyles(doc);
  doc.transact('Styles', () => storeStyles(doc, { ...lists, para: [...lists.para, style] }));
  editor.select(doc.get('layer')!.children!);
  const { applyTextStyle } = await import('../src/typography/styles/apply-style');
  applyTextStyle(app, 'para', 'caption', { clear: true });
  editor.select([]);
  app.openPanel('paragraphStyles');
  await app.textFontsReady?.(doc);

  const edit = new StyleEdit(doc, 'para', style, 'Paragraph Style Options');
  const canvas = app.views.get(editor)!;
  const { requestAnimationFrame } = globalThis;
  /** Returns the best and the median time of 40 changes, including drawing. */
  const shown = async (change: (n: number) => StyleAttrs): Promise<[best: number, median: number]> => {
    const times: number[] = [];
    for (let n = 0; n < 40; n++) {
      await new Promise(requestAnimationFrame);
      const asked: FrameRequestCallback[] = [];
      globalThis.requestAnimationFrame = run => asked.push(run);
      edit.change(change(n));
      globalThis.requestAnimationFrame = requestAnimationFrame;
      const start = performance.now();
      for (const run of asked) run(start);
      canvas.renderNow();
      times.push(performance.now() - start);
    }
    times.sort((a, b) => a - b);
    return [times[0], times[20]];
  };
  const sizes = await shown(n => ({ fontSize: 5 + n / 100 }));
  const colors = await shown(n => ({ fill: { type: 'solid', color: `#${100000 + n * 999}` } }));
  edit.end();
  hand.close();
  report(`A paragraph style worn by ${COUNT} texts, shown with each change, against 20 frames a second`, [
    { name: 'another size, the fastest', ms: sizes[0], baseline: onThisMachine(50), bound: 1 },
    { name: 'the median', ms: sizes[1], baseline: onThisMachine(50) },
    { name: 'another color, the fastest', ms: colors[0], baseline: onThisMachine(50), bound: 1 },
    { name: 'the median', ms: colors[1], baseline: onThisMachine(50) },
  ]);
});
