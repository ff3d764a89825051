/*
 * Times the panels of an editor with 50,000 shapes, mainly the Layers panel and then those that
 * follow the selection. All cases share one document and build on each other: the rows are opened
 * first, the search is cleared before scrolling, and everything is selected before the last cases.
 * Reading a height after a change makes the browser lay out the page at once, so that the layout
 * is part of the time.
 */
import { it } from 'vitest';
import { createGroup, createPath } from '../src/core/document/create-node';
import type { Node } from '../src/core/document/node';
import { ellipseAnchors, roundedRectAnchors } from '../src/core/geometry/shapes';
import { installVectorEffects } from '../src/effects/install';
import { installAppearance } from '../src/effects/install-appearance';
import { installGeometryFeatures } from '../src/geometry/install';
import { LayersPanel } from '../src/layers/layers-panel';
import { installPaintPanels } from '../src/paint/install';
import { drawing, type NestedNodes } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { bestTime, onThisMachine, type Ratio, report } from './measure';

/**
 * Has to be a multiple of GROUP, since their quotient is the number of groups, here 1,000.
 */
const COUNT = 50_000;
const GROUP = 50;
const FRAME = 16;

/** Creates groups of small shapes like those of imported drawings. Every thousandth shape has a name. */
function objects(): NestedNodes {
  return Array.from({ length: COUNT / GROUP }, (_, g) => [
    createGroup(),
    ...Array.from({ length: GROUP }, (_, i): Node => {
      // Groups are in rows of 40 and their shapes in rows of ten. Shape 12 of group 41 is at x =
      // 60 + 12 = 72 and y = 40 + 6 = 46.
      const [x, y] = [(g % 40) * 60 + (i % 10) * 6, Math.floor(g / 40) * 40 + Math.floor(i / 10) * 6];
      const outline = i % 2 ? ellipseAnchors : roundedRectAnchors;
      // A remainder of 0 gives the name, so 50 shapes are called "Star": the first one in every
      // 20th group.
      const name = (g * GROUP + i) % 1000 ? '' : 'Star';
      return createPath(outline(x, y, 5, 5), true, {}, { name });
    }),
  ]);
}

const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

it('panels', async () => {
  const hand = await startHand(drawing(...objects()), each => {
    installGeometryFeatures(each);
    installPaintPanels(each);
    installAppearance(each);
    installVectorEffects(each);
  });
  const { app, editor } = hand;
  const { doc } = editor;
  const panel = app.dock.panels.get('layers') as LayersPanel;
  const viewport = () => panel.el.querySelector<HTMLElement>('.layer-viewport')!;
  const laidOut = () => viewport().offsetHeight;
  await frame();

  const rows: Ratio[] = [];
  const measure = async (name: string, run: () => unknown) =>
    rows.push({ name, ms: await bestTime(run), baseline: onThisMachine(FRAME), bound: 1 });

  const openAll = (of: LayersPanel) => {
    of.expanded.add('layer');
    for (const id of doc.get('layer')!.children!) of.expanded.add(id);
  };
  openAll(panel);
  app.dock.showTab('layers');
  const place = panel.el.parentElement!;
  await measure('building the Layers panel with all rows open', () => {
    const fresh = new LayersPanel(app);
    openAll(fresh);
    // The new panel takes the place of the old one in the dock, because an element outside the
    // page has no layout to measure.
    panel.el.replaceWith(fresh.el);
    fresh.shown();
    // Forces the layout while the new panel is still in place. Afterwards the old one returns,
    // since the later cases use it.
    const height = place.offsetHeight + fresh.el.offsetHeight;
    fresh.hidden();
    fresh.el.replaceWith(panel.el);
    return height;
  });
  await measure('changing to it from another tab and back', () => {
    app.dock.showTab('properties');
    // Without a layout between the two switches, the browser could handle both in a single one.
    laidOut();
    app.dock.showTab('layers');
    laidOut();
  });

  const search = panel.el.querySelector<HTMLInputElement>('input')!;
  const type = (text: string) => {
    // Setting the value from a script fires no event, so the panel would not notice it.
    search.value = text;
    search.dispatchEvent(new Event('input'));
    laidOut();
  };
  // Types "s", "st", "sta", "star" and starts over, so each run has a different text than the one
  // before.
  let letters = 0;
  await measure('a letter of a search', () => type('star'.slice(0, 1 + (letters++ % 4))));
  // An open search would leave only the matching rows for the cases that follow.
  type('');

  let step = 0;
  await measure('scrolling by half a screen', () => {
    viewport().scrollTop = step += 300;
    // The browser's own scroll event comes with the next frame, which would be after the
    // measurement.
    viewport().dispatchEvent(new Event('scroll'));
    laidOut();
  });
  // Measures the slowest frames, both when idle and while thumbnails are drawn, including that of the whole
  // layer.
  const slowFrames = async (): Promise<number> => {
    const times: number[] = [];
    for (let last = performance.now(); times.length < 200; ) {
      await frame();
      const now = performance.now();
      times.push(now - last);
      last = now;
    }
    // Of 200 sorted frames, index 190 leaves out the nine slowest, so a single hiccup doesn't
    // decide the result.
    return times.sort((a, b) => a - b)[190];
  };
  // This first round is dropped, so that work left over from the earlier cases doesn't count as
  // idle time.
  await slowFrames();
  // Serves as a baseline without onThisMachine, since it's measured on this machine already.
  const idle = await slowFrames();
  doc.transact('Change', () => doc.updateRoot({ units: 'mm' }));
  panel.update();
  rows.push({
    name: 'slow frames while thumbnails are drawn, against idle ones',
    ms: await slowFrames(),
    baseline: idle,
    bound: 1.5,
  });

  const [some] = doc.get(doc.get('layer')!.children![0])!.children!;
  let moved = 0;
  await measure('following the change of one object', () => {
    // The counter makes each name new, so every run changes the document.
    doc.transact('Rename', () => doc.update(some, { name: `Shape ${moved++}` }));
    panel.update();
    laidOut();
  });
  await measure('following a new object', () => {
    doc.transact('Add', () => doc.insert(createPath([], false), 'layer'));
    panel.update();
    laidOut();
  });

  // The empty paths added above lie directly in the layer and have no children, so this selects
  // just the shapes in the groups.
  editor.select(doc.get('layer')!.children!.flatMap(id => doc.get(id)!.children ?? []));
  panel.update();
  await frame();
  await measure('following a change with everything selected', () => {
    doc.transact('Rename', () => doc.update(some, { name: `Shape ${moved++}` }));
    panel.update();
    laidOut();
  });
  app.dock.showTab('properties');
  const properties = app.dock.panels.get('properties')!;
  await measure('the Properties panel after a change with everything selected', () => {
    doc.transact('Rename', () => doc.update(some, { name: `Shape ${moved++}` }));
    properties.update();
  });
  for (const [id, name] of [
    ['appearance', 'Appearance'],
    ['graphicStyles', 'Graphic Styles'],
  ] as const) {
    app.openPanel(id);
    const flyout = await app.dock.panels.get(id)!.loaded();
    // Times only the update of the panel. bestTime would include the change and the Properties
    // panel, which have to come first in every round.
    const follow = async (when: string, change: () => unknown) => {
      const times: number[] = [];
      for (let i = 0; i < 5; i++) {
        change();
        // The Properties panel is always open, and both panels share what they compute about the selection.
        properties.update();
        const start = performance.now();
        flyout.update();
        times.push(performance.now() - start);
      }
      rows.push({
        name: `the ${name} panel ${when}`,
        ms: Math.min(...times),
        baseline: onThisMachine(4),
        bound: 1,
      });
    };
    await follow('after a change with everything selected, against 4 ms', () =>
      doc.transact('Opacity', () => doc.update(some, { opacity: moved++ % 2 ? 1 : 0.5 })),
    );
    // Taken once as a copy, so that each round selects the same objects again.
    const all = [...editor.topSelection()];
    await follow('after everything was selected, against 4 ms', () => editor.select(all));
  }
  hand.close();
  report(`Panels with ${COUNT.toLocaleString('en')} objects, against a display frame of ${FRAME} ms`, rows);
});
