/*
 * Checks DXF import and export against an app that is opened and set up again for each test. The
 * import tests build a drawing with a single line, answer the scale dialog, and compare the
 * resulting page and paths in points. The export tests write small documents and either parse the
 * result back into entities or search the raw text. Heights turn over on the way, because y points
 * up in DXF and down in documents. A final test covers the conversion of photos.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { blobToDataUrl, dataUrlToBytes, jpegInfo } from '../../base/image-bytes';
import { createCompound, createGroup, createPath, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import { makeAnchor } from '../../core/geometry/curves';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { textOutlineItems } from '../../core/text/text-outlines';
import type { ImportedDocument } from '../../files/imported-document';
import type { App } from '../../shell/app/app';
import { installHome } from '../../shell/app/install';
import { inCommonFormat } from '../common-pictures';
import { exportFormats } from '../exporters';
import { installIO } from '../install';
import { installReadableFormats } from '../readable-formats';
import { textOutlinesForIds } from '../text-outlines';
import { exportDxf } from './export-dxf';
import { installDxf } from './install';
import { openDxf, placeDxf } from './open-dxf';
import { parseDxf } from './read/parse-dxf';
import { type DxfRecord, dxfNumber, dxfPoints } from './read/records';
import { dxfText } from './test-drawing';
import { type DxfWriting, writeDxf } from './write/write-dxf';

let app: App;

// The installers run inside the callback of openApp, so each test gets an app with the readable
// formats and DXF already in place.
beforeEach(async () => {
  app = await openApp(opened => {
    installHome(opened);
    installIO(opened);
    installReadableFormats(opened);
    installDxf();
  });
});

afterEach(() => {
  app.destroy();
  // The format list is imported from a module and outlives the app, so it is emptied here before
  // the next test installs the formats again.
  exportFormats.clear();
});

/**
 * The line starts at (70, 90) instead of the origin, so the tests also show that the position of a
 * drawing in its file doesn't matter. The first argument is the $INSUNITS code: 0 is no unit, 1
 * inches, 4 millimeters, 6 meters and 9 mils.
 */
const plan = (units: number, w: number, h: number) =>
  new TextEncoder().encode(
    dxfText({
      HEADER: `9 $INSUNITS\n70 ${units}`,
      ENTITIES: `0 LINE\n10 70\n20 90\n11 ${70 + w}\n21 ${90 + h}`,
    }),
  );

/** Opens a drawing at the scale that is proposed, or at another; answers what the dialog says, and the document. */
async function opened(bytes: Uint8Array, other?: string): Promise<{ said: string; doc: ImportedDocument }> {
  // This promise must not be awaited yet: it settles only after the dialog has been answered
  // further down.
  const opening = openDxf(app, bytes, 'Plan.dxf');
  await expect.poll(() => topDialog()?.textContent ?? '').toContain('One drawing unit is');
  const [unit, scale] = topDialog()!.querySelectorAll<HTMLInputElement>('select, input');
  if (other) {
    // Setting a value from code fires no event, and the dialog updates its sentence about the size
    // only on input events.
    scale.value = other;
    scale.dispatchEvent(new Event('input', { bubbles: true }));
  }
  // The text is read before OK is pressed, while the dialog is still there. It joins the unit, the
  // scale as typed or proposed, and the sentence about the size.
  const said = `${unit.value} ${scale.value} ${topDialog()!.querySelector('[aria-live]')!.textContent}`;
  await pressInDialog('OK');
  return { said, doc: (await opening)! };
}

test('a drawing has the size that its file tells, and a page as large', async () => {
  const mils = await opened(plan(9, 4000, 3000));
  // Dialogs don't offer mils, so the unit is told as a factor of millimeters: 0.001 inch is 0.0254
  // mm, and 4000 of them are 101.6 mm, or 288 points.
  expect(mils.said).toBe('mm 0.0254 The drawing will be 101.6 mm x 76.2 mm.');
  const { root, leaves } = { root: mils.doc.root, leaves: mils.doc.leaves() };
  expect(root).toMatchObject({
    units: 'mm',
    artboards: [{ x: 0, y: 0, w: expect.closeTo(288), h: expect.closeTo(216) }],
  });
  // The offset of (70, 90) is gone. The line rises in the file, so here it runs from the bottom
  // left, at y 216, to the top right, at y 0.
  expect(leaves).toMatchObject([
    {
      anchors: [
        { x: 0, y: expect.closeTo(216) },
        { x: expect.closeTo(288), y: 0 },
      ],
    },
  ]);
  expect((await opened(plan(4, 10, 20))).said).toContain('mm 1 ');
  // 400 m are about 1,134,000 points, 38 times the 30,000 that can be seen as a whole. The next
  // power of ten is 100, which gives the proposed scale of 0.01.
  const site = await opened(plan(6, 400, 200));
  expect(site.said).toMatch(/^m 0\.01 The drawing will be 4 m x 2 m\. A scale of 1:100 is proposed/);
  // What these say of themselves holds for no other.
  expect((await opened(plan(0, 400, 200))).said).toContain('mm 1 ');
});

test('a scale may be a ratio, and is proposed again for drawings without a unit only', async () => {
  // This file states its unit, so the scale of 1:100 isn't remembered, and the next drawing is
  // still offered a scale of 1.
  expect((await opened(plan(4, 5000, 3000), '1:100')).said).toBe(
    'mm 1:100 The drawing will be 50 mm x 30 mm.',
  );
  expect((await opened(plan(0, 30, 20))).said).toContain('mm 1 ');
  // Spaces around the colon are accepted, and 30 x 20 units become twice as large in millimeters.
  expect((await opened(plan(0, 30, 20), '2 : 1')).said).toContain('60 mm x 40 mm');
  // A decimal comma isn't a number to JavaScript, so the text is evaluated as an expression. The
  // field keeps what was typed, but the remembered value is the number 0.5, which the next drawing
  // proposes.
  expect((await opened(plan(0, 30, 20), '0,5')).said).toContain('mm 0,5 The drawing will be 15 mm');
  expect((await opened(plan(0, 30, 20))).said).toContain('mm 0.5 ');
});

test('placing a drawing is one step, and cancelling none', async () => {
  const editor = app.newDocument({ width: 800, height: 600 });
  const file = new File([plan(1, 2, 1)], 'Part.dxf');
  // Both rounds use the same document. Cancelling comes first, so the count of 0 shows that it
  // left nothing behind.
  for (const [button, count] of [
    ['Cancel', 0],
    ['OK', 1],
  ] as const) {
    const placing = placeDxf(app, editor, file, { point: { x: 400, y: 300 } });
    await expect.poll(() => topDialog()).toBeTruthy();
    await pressInDialog(button);
    await placing;
    expect(editor.doc.leaves()).toHaveLength(count);
  }
  // 2 x 1 inches are 144 x 72 points, centered on the given point (400, 300): x runs from 328 to
  // 472 and y from 264 to 336.
  expect(editor.doc.leaves()).toMatchObject([
    {
      anchors: [
        { x: 328, y: 336 },
        { x: 472, y: 264 },
      ],
    },
  ]);
  // A single undo must remove the whole drawing, which shows that placing it was one step.
  editor.doc.undo();
  expect(editor.doc.leaves()).toEqual([]);
});

/**
 * Writes a document and reads it back with the parser of the import. With points as the unit, x
 * stays as it is in the document, while y becomes 100 - y because the region is 100 high.
 */
async function written(doc: Document, options: Partial<DxfWriting> = {}) {
  const rect = { x: 0, y: 0, w: 100, h: 100 };
  const { text, warnings } = await writeDxf(doc, { rect, unit: 'pt', ...options });
  const { entities } = parseDxf(text);
  return { entities, types: entities.map(({ type }) => type).join(' '), warnings };
}

/** Returns the outline of an area, or of its first part. */
const outlineOf = (hatch: DxfRecord) => dxfPoints(hatch, 10, 20).slice(1);

/** Returns from where to where an area reaches. */
function reachOf(hatch: DxfRecord, axis = 0): [least: number, most: number] {
  // An axis of 0 compares x and 1 compares y. The first point of a hatch is its elevation, not
  // part of the outline, and has been left out by outlineOf.
  const places = outlineOf(hatch).map(place => place[axis]);
  return [Math.min(...places), Math.max(...places)];
}

test('masks cut what is written, and parts that overlap are no holes', async () => {
  const fill = { type: 'solid', color: '#ff0000' } as const;
  const [left, right] = [rectPath('left', 0, 0, 100, 100, { fill }), rectPath('right', 50, 0, 100, 100)];
  const both = createCompound(['left', 'right'], { fill, stroke: null });
  // The same two rectangles overlap from 50 to 100. As a mask, the topmost one leaves only that
  // overlap; as a compound, they make one area from 0 to 150.
  for (const [top, outline] of [
    [createGroup([], { clip: true }), [50, 100]],
    [both, [0, 150]],
  ] as const) {
    const editor = app.addDocument(drawing([{ ...top, children: [] }, left, right]));
    const file = await exportDxf(app, editor, { rect: { x: 0, y: 0, w: 150, h: 100 } }, { unit: 'pt' });
    const text = await file.text();
    const hatch = text.slice(text.indexOf('AcDbHatch'));
    // Group 91 counts the outlines of a hatch. A second one would turn the overlap into a hole.
    expect(hatch).toContain('\r\n91\r\n1\r\n');
    // The first group 10 after the marker belongs to the elevation point, so it is dropped before
    // the outline is measured.
    const xs = [...hatch.matchAll(/\r\n10\r\n([\d.]+)/g)].map(([, x]) => Number(x)).slice(1);
    expect([Math.min(...xs), Math.max(...xs)]).toEqual(outline);
  }
});

test('a mask with a hole cuts lines at the hole, and arrows keep their heads', async () => {
  const stroke = { type: 'solid', color: '#000000' } as const;
  const arrow = createPath([makeAnchor(-20, 50), makeAnchor(90, 50)], false, {
    fill: null,
    stroke,
    strokeWidth: 2,
    arrowEnd: { shape: 'triangle' },
  });
  // With the even-odd rule, the inner rectangle is a hole in the outer one, and the mask shows
  // nothing from 30 to 70.
  const frame = createCompound([], { fill: null, stroke: null }, { fillRule: 'evenodd' });
  const [outer, inner] = [rectPath('outer', 0, 0, 100, 100), rectPath('inner', 30, 30, 40, 40)];
  const doc = drawing([createGroup([], { clip: true }), arrow, [frame, outer, inner]]);
  const { entities, types } = await written(doc);
  expect(types).toBe('LINE LINE HATCH');
  // The path from -20 to 90 loses what is left of the mask and what crosses the hole. The
  // remaining parts are 0 to 30 and 70 to 90, and the hatch is the arrowhead.
  expect(entities.slice(0, 2).map(line => [dxfNumber(line, 10), dxfNumber(line, 11)])).toEqual([
    [0, 30],
    [70, 90],
  ]);
});

test('what lies within a mask stays whole', async () => {
  const line = { fill: null, stroke: { type: 'solid', color: '#000000' }, strokeWidth: 1 } as const;
  // The first circle spans 20 to 40 and lies within the mask, so it remains a true circle. The
  // second spans 85 to 105, is cut at 100 and has to become a polyline.
  const circles = [30, 95].map(x => createPath(ellipseAnchors(x, 50, 10, 10), true, line));
  const mask = rectPath('mask', 0, 0, 100, 100);
  const { types } = await written(drawing([createGroup([], { clip: true }), ...circles, mask]));
  expect(types).toMatch(/^CIRCLE LWPOLYLINE/);
});

test('a line ends within the arrowhead whose tip is the end of its path', async () => {
  const stroke = { type: 'solid', color: '#000000' } as const;
  const arrow = createPath([makeAnchor(0, 50), makeAnchor(90, 50)], false, {
    fill: null,
    stroke,
    strokeWidth: 2,
    arrowEnd: { shape: 'triangle', align: 'end' },
  });
  const doc = drawing(arrow);
  const [line, head] = (await written(doc)).entities;
  expect(reachOf(head)[1]).toBeCloseTo(90);
  // The tip of the head is at 90, so the line has to stop short of it; otherwise its blunt end
  // would show beside the tip.
  expect(dxfPoints(line, 11, 21)[0][0]).toBeLessThan(89);
});

test('in drawings of lines, what a mask leaves of an area is one closed outline', async () => {
  const stroke = { type: 'solid', color: '#ff0000' } as const;
  const box = { ...rectPath('box', 0, 0, 60, 60), stroke, strokeWidth: 1 };
  const doc = drawing([createGroup([], { clip: true }), box, rectPath('mask', 20, 0, 80, 60)]);
  const [outline, ...others] = (await written(doc, { fills: false })).entities;
  // Bit 1 of group 70 closes a polyline. The empty rest shows that the area and its stroke don't
  // give two outlines, nor pieces of one.
  expect([dxfNumber(outline, 70), others]).toEqual([1, []]);
  expect(Math.min(...dxfPoints(outline, 10, 20).map(([x]) => x))).toBe(20);
});

test('lines wider than any lineweight are the areas that they cover, also within a mask', async () => {
  const stroke = { type: 'solid', color: '#ff0000' } as const;
  const line = createPath([makeAnchor(0, 0), makeAnchor(100, 100)], false, {
    fill: null,
    stroke,
    strokeWidth: 20,
    strokeCap: 'square',
  });
  // The widest lineweight in DXF is 2.11 mm, about 6 points, so a stroke of 20 points can only be
  // written as an area.
  const whole = await written(drawing(line));
  expect(whole.types).toBe('HATCH');
  // The square cap adds 10 points along the diagonal and the stroke reaches 10 to its side, which
  // puts a corner at (-14.1, 0), or (-14, 100) with y turned over.
  expect(outlineOf(whole.entities[0]).map(place => place.map(Math.round))).toContainEqual([-14, 100]);
  // The stroke reaches 14.1 above and below its middle. At the left edge of the mask, x = 40, it
  // starts at y = 25.9, which is written as 100 - 25.9, or about 46.
  const masked = drawing([createGroup([], { clip: true }), line, rectPath('mask', 40, 0, 60, 60)]);
  const cut = await written(masked);
  expect(cut.types).toBe('HATCH');
  // The corner of the mask is filled, though the middle of the line doesn't reach it.
  expect(outlineOf(cut.entities[0]).map(place => place.map(Math.round))).toContainEqual([40, 46]);
  // Without fills there are no areas, so even a wide stroke is written as its middle line.
  expect((await written(masked, { fills: false })).types).toBe('LINE');
});

test('the line of a mask is drawn', async () => {
  const stroke = { type: 'solid', color: '#ff0000' } as const;
  const mask = { ...rectPath('mask', 10, 10, 50, 50), stroke, strokeWidth: 1 };
  const doc = drawing([createGroup([], { clip: true }), rectPath('art', 0, 0, 99, 99), mask]);
  // The hatch is the art within the mask. The polyline is the stroke of the mask itself, which
  // follows the art that it cuts.
  expect((await written(doc)).types).toBe('HATCH LWPOLYLINE');
});

test('letters that run into each other are cut out as one', async () => {
  app.textOutlines = textOutlineItems;
  const char = { ...CHAR_DEFAULTS, fontFamily: 'Lobster', fontSize: 60 };
  const editor = app.addDocument(drawing(createText('ui', 0, 60, { char })));
  // Without joining, there would be three outlines: the u, the stem of the i and its dot.
  const rect = { x: 0, y: 0, w: 99, h: 99 };
  const file = await exportDxf(app, editor, { rect }, { textOutlines: true, fills: false });
  // The dot of the i is the other one.
  expect((await file.text()).match(/\r\nSPLINE\r\n/g)).toHaveLength(2);
});

test('lines around letters keep their dashes', async () => {
  app.textOutlines = textOutlineItems;
  const stroke = { type: 'solid', color: '#ff0000' } as const;
  const text = createText('I', 10, 60, { stroke, strokeWidth: 1, dash: [4, 2] });
  const editor = app.addDocument(drawing(text));
  const rect = { x: 0, y: 0, w: 99, h: 99 };
  const file = await exportDxf(app, editor, { rect }, { textOutlines: true, unit: 'pt' });
  // Group 49 holds the parts of a line type: a positive length is a dash and a negative one a gap.
  // In points, the dash of 4 and the gap of 2 keep their numbers.
  expect(await file.text()).toMatch(/\r\n49\r\n4\r\n74\r\n0\r\n49\r\n-2\r\n/);
});

test('a mask cuts letters that are written as outlines', async () => {
  app.textOutlines = textOutlineItems;
  const stroke = { type: 'solid', color: '#ff0000' } as const;
  const text = createText('MM', 0, 60, { char: { ...CHAR_DEFAULTS, fontSize: 60 }, stroke });
  // A stroke of 1 point can be written as a lineweight, but one of 8 points exceeds the widest and
  // becomes an area. The mask has to cut both kinds.
  for (const strokeWidth of [1, 8]) {
    const letters = { ...text, strokeWidth };
    const doc = drawing([createGroup([], { clip: true }), letters, rectPath('mask', 20, 0, 40, 90)]);
    const outlines = await textOutlinesForIds(app, doc, { ids: [text.id] });
    const { entities } = await written(doc, { outlines });
    // Dropping points at x = 0 removes the elevation points of hatches, which would otherwise
    // count as the least x.
    const xs = entities.flatMap(entity => dxfPoints(entity, 10, 20).filter(([x]) => x)).map(([x]) => x);
    expect([Math.min(...xs), Math.max(...xs)]).toEqual([20, 60]);
  }
});

test('wide lines are stretched with their letters', async () => {
  app.textOutlines = textOutlineItems;
  const stroke = { type: 'solid', color: '#000000' } as const;
  const char = { ...CHAR_DEFAULTS, fontSize: 90, horizontalScale: 300 };
  const text = createText('I', 0, 90, { char, stroke, strokeWidth: 8 });
  const doc = drawing(text);
  const outlines = await textOutlinesForIds(app, doc, { ids: [text.id] });
  const [letter, line] = (await written(doc, { outlines })).entities;
  const wider = [0, 1].map(axis => {
    const [[from, to], [start, end]] = [reachOf(letter, axis), reachOf(line, axis)];
    return end - start - (to - from);
  });
  // Half of the stroke lies on each side of the letter, so the line is 8 points larger in height.
  // In width, the horizontal scale of 300 % makes that 24.
  expect(wider).toEqual([expect.closeTo(24, 1), expect.closeTo(8, 1)]);
});

test('letters cut what they mask, unless nobody can read their font', async () => {
  const masked = (fontFamily: string) => {
    const letter = createText('O', 0, 80, { char: { ...CHAR_DEFAULTS, fontFamily, fontSize: 99 } });
    // No outlines are passed, so the writer has to obtain the shape of a masking letter by itself,
    // even when text isn't exported as outlines.
    return written(drawing([createGroup([], { clip: true }), rectPath('square', 0, 0, 99, 99), letter]));
  };
  const { entities, warnings } = await masked('Inter');
  // The two outlines are the outer and inner edge of the O.
  expect([dxfNumber(entities[0], 91), warnings]).toEqual([2, []]);
  expect((await masked('Unheard Of')).warnings.join()).toContain('exported whole');
});

test('photos that are stored lying are written upright', async () => {
  const canvas = new OffscreenCanvas(40, 20);
  // The context isn't drawn on, but browsers may refuse to encode a canvas that has none.
  canvas.getContext('2d');
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' });
  const exif = 'ffe1 0022 457869660000 4d4d002a00000008 0001 0112 0003 00000001 0006 0000 00000000';
  const segment = Uint8Array.from(exif.replaceAll(' ', '').match(/../g)!, byte => Number.parseInt(byte, 16));
  // The segment goes right after the two bytes with which a JPEG starts, ahead of the other
  // segments.
  const lying = new Blob([jpeg.slice(0, 2), segment, jpeg.slice(2)]);
  // Within this test, the name hides the helper that writes documents. The result has its sides
  // swapped, 20 x 40, and orientation 1, so viewers don't turn it a second time.
  const written = dataUrlToBytes(await inCommonFormat(await blobToDataUrl(lying)))!.bytes;
  expect(jpegInfo(written)).toMatchObject({ width: 20, height: 40, orientation: 1 });
});
