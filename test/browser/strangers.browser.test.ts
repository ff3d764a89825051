/*
 * Opens files built to run code, to load things from another host or to grow without end, and
 * checks that none of it happens. Three traces are watched: calls of the global `ran`, the
 * resource timings of the page, and a property on the prototype of plain objects. Scripts get a
 * similar trial of their own, and the last test proves that a request would leave a trace at all.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runScript } from '../../src/automation/scripts/run-script';
import { makeInstance } from '../../src/core/document/symbol-records';
import { pdfFile, pdfStream } from '../../src/io/pdf/read/test-file';
import { drawing, rectPath } from '../fixtures/drawing';
import { type Hand, startHand } from '../fixtures/hand';
import { installFeatures } from '../fixtures/whole-program';

/**
 * The top-level domain `.example` is reserved, so no real host answers; an attempt to load
 * something is still recorded.
 */
const ELSEWHERE = 'https://stranger.example';
let hand: Hand;
/** What markup and code of files would call. */
const ran = vi.fn();

/** All that the page has asked another machine for. */
const asked = () =>
  performance
    .getEntriesByType('resource')
    .map(({ name }) => name)
    .filter(name => name.startsWith(ELSEWHERE));

beforeEach(async () => {
  // Timings pile up for as long as the page lives, so those of an earlier test would be blamed on
  // the next file.
  performance.clearResourceTimings();
  ran.mockClear();
  // Inline handlers and `javascript:` addresses look names up on the global object, so `ran` has
  // to be there to be called.
  Object.assign(globalThis, { ran });
  hand = await startHand(drawing(rectPath('own', 0, 0, 10, 10)), installFeatures);
});
afterEach(() => hand.close());

const SVG = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"';
/** Forty levels of what each shows the next one twice. */
const doubling = (level: (i: number) => string) => Array.from({ length: 40 }, (_, i) => level(i)).join('');

/**
 * Each entry builds its content when the file is opened. In `entities.svg` each entity holds the
 * previous one twice, so `e40` stands for 2^40 times "ha", more than two trillion letters.
 * `doubling.svg` does the same with `use` elements and adds a group that shows itself.
 * `numbers.svg` has sizes, dashes and filter values so extreme that taking them literally would
 * mean endless work.
 */
const FILES: Record<string, () => BlobPart> = {
  'markup.svg':
    () => `<?xml-stylesheet href="${ELSEWHERE}/a.css"?><svg ${SVG} width="90" height="90" onload="ran()">
    <script>ran()</script><script href="${ELSEWHERE}/b.js"/>
    <style>@import url(${ELSEWHERE}/c.css); @font-face { font-family: X; src: url(${ELSEWHERE}/d.woff) }
      rect { fill: url(${ELSEWHERE}/e.svg#a); cursor: url(${ELSEWHERE}/f.png), auto }</style>
    <filter id="f"><feImage href="${ELSEWHERE}/g.png"/></filter>
    <rect width="50" height="50" filter="url(#f)" onclick="ran()" style="mask: url(${ELSEWHERE}/h.svg#m)"/>
    <a href="javascript:ran()"><text y="50" font-family="X" id="__proto__">Free</text></a>
    <foreignObject width="50" height="50"><body xmlns="http://www.w3.org/1999/xhtml">
      <img src="${ELSEWHERE}/i.png" onerror="ran()"/><iframe src="${ELSEWHERE}/j.html"/></body></foreignObject>
    <use href="${ELSEWHERE}/k.svg#a"/><set attributeName="x" onbegin="ran()"/></svg>`,
  'entities.svg': () =>
    `<!DOCTYPE svg [<!ENTITY e0 "ha">${doubling(i => `<!ENTITY e${i + 1} "&e${i};&e${i};">`)}]>
     <svg ${SVG}><rect width="9" height="9"/><text>&e40;</text></svg>`,
  'doubling.svg': () =>
    `<svg ${SVG} width="90" height="90"><defs><rect id="u0" width="9" height="9"/>${doubling(
      i => `<g id="u${i + 1}"><use href="#u${i}"/><use href="#u${i}" x="1"/></g>`,
    )}<g id="own"><use href="#own"/><use href="#own"/></g></defs><use href="#u40"/><use href="#own"/></svg>`,
  'numbers.svg': () =>
    `<svg ${SVG} width="1e300" height="1e300"><rect width="1e300" height="9" stroke="red" stroke-dasharray="1e-9"/>
     <pattern id="p" width="1e-9" height="1e-9" patternUnits="userSpaceOnUse"><rect width="9" height="9"/></pattern>
     <filter id="f"><feTurbulence baseFrequency="1e9" numOctaves="999999999"/><feMorphology radius="1e9"/>
       <feGaussianBlur stdDeviation="1e9"/></filter>
     <rect width="50" height="50" fill="url(#p)" filter="url(#f)"/></svg>`,
  'doubling.tessary': () => {
    const symbol = (i: number) => ({
      type: 'group',
      name: '<img src=x onerror=ran()>',
      parent: 'symbols',
      children: [`a${i}`, `b${i}`],
      symbolDef: { kind: 'dynamic', reg: { x: 0, y: 0 }, slice9: null },
    });
    // Level `i` is the symbol `s0` to `s39`, and its two children are instances of the next level.
    // Symbol `s39` is thereby reached 2^39 times from the single instance on the layer, even
    // before the loop at the end is counted.
    const levels = Array.from({ length: 40 }, (_, i) => i);
    const instance = (symbol: string, parent: string) => ({ ...makeInstance(symbol), parent });
    // The entries `a39` and `b39` have to follow the spread ones, which they replace: those would
    // refer to `s40`, a symbol that does not exist.
    return JSON.stringify({
      format: 'tessary',
      version: 1,
      assets: {},
      nodes: {
        root: { type: 'root', children: ['l'] },
        l: { type: 'layer', parent: 'root', children: ['i'] },
        i: instance('s0', 'l'),
        symbols: { type: 'symbols', children: levels.map(i => `s${i}`) },
        ...Object.fromEntries(levels.map(i => [`s${i}`, symbol(i)])),
        ...Object.fromEntries(levels.map(i => [`a${i}`, instance(`s${i + 1}`, `s${i}`)])),
        ...Object.fromEntries(levels.map(i => [`b${i}`, instance(`s${i + 1}`, `s${i}`)])),
        a39: { ...rectPath('a39', 0, 0, 9, 9), parent: 's39' },
        // The last one holds the first.
        b39: instance('s0', 's39'),
      },
    });
  },
  'addresses.tessary': () => {
    // A name that is markup does harm if a panel inserts it as HTML, and a color that is an
    // address if it reaches a style unchecked.
    const rect = rectPath('r', 0, 0, 50, 50, {
      name: '<img src=x onerror=ran()>',
      fill: { type: 'solid', color: `url(${ELSEWHERE}/l.png)` },
    });
    const filter = `<filter><feImage href="${ELSEWHERE}/m.png"/></filter>`;
    const text = `<img src="${ELSEWHERE}/n.png" onerror="ran()">`;
    const author = { id: 'x', name: text };
    // The text is put together by hand because `__proto__` in an object literal sets the prototype
    // and `JSON.stringify` would leave it out. `JSON.parse` makes it an ordinary key, which
    // careless merging could then carry over to the prototype. The replacement affects just the
    // first brace, so the second such key lands directly in `nodes`.
    return `{"__proto__": {"ran": 1}, "format": "tessary", "version": 1, "nodes": ${JSON.stringify({
      root: { type: 'root', children: ['l'], svgFilters: [{ id: 'f', name: text, markup: filter }] },
      l: { type: 'layer', parent: 'root', name: text, children: ['r', 'p'] },
      r: { ...rect, parent: 'l', effects: [{ type: 'svgFilter', name: text, markup: filter }] },
      p: { type: 'image', parent: 'l', asset: 'a', width: 20, height: 20, matrix: [1, 0, 0, 1, 0, 0] },
    }).replace('{', '{"__proto__": {"type": "path"}, ')}, "assets": ${JSON.stringify({
      a: { mime: 'image/png', data: `${ELSEWHERE}/o.png` },
    })}, "comments": ${JSON.stringify({
      threads: {
        t: {
          id: 't',
          created: 1,
          author,
          anchor: { x: 5, y: 5 },
          resolved: false,
          messages: { m: { id: 'm', created: 1, author, text } },
        },
      },
    })}}`;
  },
  'actions.pdf': () =>
    pdfFile('0 0 9 9 re f', {
      catalog: `/OpenAction << /S /JavaScript /JS (ran\\(\\)) >>`,
      page: `/AA << /O << /S /URI /URI (${ELSEWHERE}/p) >> >> /Annots [<< /Subtype /Link /Rect [0 0 9 9]
        /A << /S /URI /URI (javascript:ran\\(\\)) >> >>]`,
      objects: { 10: pdfStream('/Type /EmbeddedFile', 'ran()') },
    }),
};

/** Whoever opens a file agrees to whatever it asks. */
async function openFile(name: string): Promise<void> {
  // Opening may wait for an answer, so the buttons are pressed on a timer while the call below is
  // pending.
  const agreeing = setInterval(() => {
    for (const button of document.querySelectorAll<HTMLButtonElement>('dialog .dialog-footer button'))
      if (/^(OK|Open)$/.test(button.textContent)) button.click();
  }, 100);
  await hand.app.files!.service.openFileBlob(new File([FILES[name]()], name));
  clearInterval(agreeing);
}

test.each(Object.keys(FILES))('nothing in %s runs, asks anybody or holds up the page', async name => {
  const { app, editor: before } = hand;
  const start = performance.now();
  await openFile(name);
  const editor = app.editor!;
  // The file must really have been opened in an editor of its own; a refused file would pass the
  // other checks without proving anything.
  expect(editor).not.toBe(before);
  // Showing and selecting everything makes the program draw the artwork and fill the panels, where
  // names, addresses and markup of the file would take effect.
  editor.fitAll();
  editor.select(editor.doc.layers.flatMap(({ children }) => children ?? []));
  for (const panel of ['layers', 'comments', 'appearance', 'links', 'symbols']) {
    app.openPanel(panel);
    // A callback runs before its frame is painted, so the second one makes sure that a frame with
    // the panel has passed.
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
  }
  // The last item is true if a file has managed to put `ran` on the prototype that all plain
  // objects share.
  expect([asked(), ran.mock.calls, 'ran' in {}]).toEqual([[], [], false]);
  // It takes about a second; what doubles at each of forty levels never ends.
  expect(performance.now() - start).toBeLessThan(60_000);
  // The document that was open before is still there, untouched by the file.
  expect(before.doc.has('own')).toBe(true);
});

test('scripts reach neither the page nor the network, and end', async () => {
  // An attempt that succeeds adds its own source to the result, and a failing one is swallowed, so
  // the result names whatever got through. With `no-cors` a fetch does not fail merely because the
  // origin differs.
  const result = await runScript(
    hand.app,
    `const tries = [() => fetch('${location.origin}', { mode: 'no-cors' }), () => importScripts('${location.origin}'),
       () => parent.ran(), () => localStorage.length, () => indexedDB.open('x')];
     const got = [];
     for (const attempt of tries) await Promise.resolve().then(attempt).then(() => got.push(String(attempt)), () => {});
     return got.join();`,
    { name: 'Thief' },
  );
  expect(result).toMatchObject({ ok: true, changes: 0 });
  expect(result.value || '').toBe('');
  // A loop without a pause can't be asked to stop, so it has to be ended from outside when its
  // time is up.
  expect(await runScript(hand.app, 'for (;;) {}', { name: 'Endless', timeoutMs: 500 })).toMatchObject({
    ok: false,
  });
  expect(ran).not.toHaveBeenCalled();
});

test('what asks another machine would be seen', async () => {
  const image = new Image();
  image.src = `${ELSEWHERE}/seen.png`;
  // The entry appears when the request has ended, not when the address is set, hence the waiting.
  // If failed requests left no entry, the checks with `asked` would mean nothing.
  await vi.waitFor(() => expect(asked()).toEqual([image.src]));
});
