/*
 * Runs the photo tools in a browser on a drawn picture, with real image encoding and decoding.
 * Each test calls start, which builds a document with one photo, opens it with the tools installed
 * and leaves the handle in a shared variable that is closed after the test. The checks then read
 * pixels, bounds and undo steps back from the document.
 */
import { afterEach, expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog } from '../../../test/fixtures/open-app';
import { blobToDataUrl } from '../../base/image-bytes';
import { createImage } from '../../core/document/create-node';
import type { ImageNode, TextNode } from '../../core/document/node';
import { loadImagePixels } from '../../raster/image-pixels';
import { expandImage } from './expand/expand-image';
import { installPhotoTools } from './install';
import { replaceWithMatchedText } from './match-font/matched-text';
import { removeImageBackground } from './remove-background';

/**
 * Set by start, so a test that doesn't call it would fail or close an old handle in the cleanup.
 */
let hand: Hand;
afterEach(() => hand.close());

/** Places a red disc on white, as a file of the given type. */
async function start(type: string) {
  const canvas = new OffscreenCanvas(200, 150);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#fff';
  context.fillRect(0, 0, 200, 150);
  context.fillStyle = '#c92a2a';
  // An angle of 7 is more than a full turn, so the disc is closed.
  context.arc(100, 75, 50, 0, 7);
  context.fill();
  const blob = await canvas.convertToBlob({ type, quality: 0.9 });
  // Scaled by 2 and moved to (50, 40), the photo covers 400 x 300 units of the page. The tests
  // below derive their page coordinates from this.
  const doc = drawing(createImage('photo', 200, 150, [2, 0, 0, 2, 50, 40], { id: 'image', opacity: 0.5 }));
  doc.assets.set('photo', { data: await blobToDataUrl(blob), mime: type, name: 'Disc' });
  hand = await startHand(doc, installPhotoTools);
  return hand.editor;
}
const OPTIONS = { mode: 'alpha', tolerance: 30, enclosed: true, smooth: true } as const;

test.each([
  ['image/jpeg', 'image/webp'],
  ['image/png', 'image/png'],
])('the background of a %s becomes transparent in a %s, and comes back by undo', async (type, packed) => {
  const editor = await start(type);
  const { doc } = editor;
  expect(await removeImageBackground(editor, 'image', OPTIONS)).toBe('image');
  const image = doc.get('image') as ImageNode;
  expect(doc.assets.get(image.asset)).toMatchObject({ mime: packed, name: 'Disc' });
  const { data } = await loadImagePixels(doc, image.asset);
  const alphaAt = (x: number, y: number) => data[4 * (y * 200 + x) + 3];
  // A corner, the center of the disc, and a point 70 pixels left of the center, which is outside
  // the radius of 50.
  expect([alphaAt(5, 5), alphaAt(100, 75), alphaAt(30, 75)]).toEqual([0, 255, 0]);
  doc.undo();
  expect(doc.get('image')).toMatchObject({ asset: 'photo' });
});

test('an outline that can be edited clips the photo, whose pixels stay as they are', async () => {
  const editor = await start('image/png');
  const { doc } = editor;
  const id = await removeImageBackground(editor, 'image', { ...OPTIONS, mode: 'clip' });
  const group = doc.get(id!)!;
  // The photo comes first and the outline that clips it second.
  const [image, subject] = group.children!.map(child => doc.get(child)!);
  expect(group).toMatchObject({ clip: true, name: 'Background Removed' });
  expect([image.id, (image as ImageNode).asset, subject.type]).toEqual(['image', 'photo', 'compound']);
  const { x, w } = editor.nodeBounds(subject.id)!;
  // The disc spans 50 to 150 in the photo, which is 50 + 2 * 50 = 150 to 350 on the page, hence a
  // width of 200. The slack allows for tracing the outline.
  expect([Math.abs(x - 150) < 4, Math.abs(w - 200) < 6]).toEqual([true, true]);
});

/**
 * One even black area, so that there is no foreground to find.
 */
function plainPicture(): Promise<Blob> {
  const canvas = new OffscreenCanvas(20, 20);
  canvas.getContext('2d')!.fillRect(0, 0, 20, 20);
  return canvas.convertToBlob();
}

test.each(['alpha', 'clip'])('each photo loses its background in a step of its own (%s)', async mode => {
  const editor = await start('image/png');
  const { doc } = editor;
  doc.transact('Copy', () => doc.insert({ ...doc.get('image')!, id: 'copy' }, doc.get('image')!.parent!));
  doc.assets.set('plain', { data: await blobToDataUrl(await plainPicture()), mime: 'image/png', name: '' });
  doc.transact('Place', () =>
    doc.insert(createImage('plain', 20, 20, undefined, { id: 'plain' }), doc.get('image')!.parent!, 0),
  );
  hand.app.prefs.set('removeBackground', { ...OPTIONS, mode: mode as 'alpha' });
  const remove = async (...ids: string[]) => {
    editor.select(ids);
    // Not awaited yet, because the command waits for the dialog, which is answered on the next
    // line. Awaiting it here would never end.
    const removing = hand.app.commands.run('object.removeBackground');
    await pressInDialog('Remove');
    await removing;
  };
  await remove('image', 'copy');
  // One step for each of the two photos, though one command removed both backgrounds.
  expect(hand.steps()).toEqual(['Copy', 'Place', 'Remove Background', 'Remove Background']);
  const now = ['image', 'copy'].map(id => doc.get(id) as ImageNode);
  // In the mode 'clip' the new groups are selected in place of the photos inside them.
  const results = mode === 'alpha' ? ['image', 'copy'] : now.map(({ parent }) => parent);
  expect([...editor.selection]).toEqual(results);
  for (const { asset, parent } of now)
    if (mode === 'alpha') expect(asset).not.toBe('photo');
    else expect(doc.get(parent!)).toMatchObject({ clip: true });
  await remove('plain');
  expect(hand.app.toastHost.textContent).toContain('No foreground was found.');
});

test('an expanded photo keeps its pixels where they were on the page, also when it was moved meanwhile', async () => {
  const editor = await start('image/png');
  const { doc } = editor;
  // Started without waiting, so that the move below happens while the expansion is still at work.
  const work = expandImage(editor, 'image', { margins: { left: 20, top: 0, right: 30, bottom: 10 } });
  doc.transact('Move', () => doc.update('image', { transform: [2, 0, 0, 2, 70, 40] }));
  expect(await work).toBe(true);
  // The size is 200 + 20 + 30 by 150 + 10. The left margin of 20 pixels takes 40 units at the
  // scale of 2, so x is 70 - 40 = 30, counted from the moved place and not from the old one.
  expect(doc.get('image')).toMatchObject({ width: 250, height: 160, transform: [2, 0, 0, 2, 30, 40] });
  const { data, width } = await loadImagePixels(doc, (doc.get('image') as ImageNode).asset);
  // The center of the disc was at x = 100 and is now at 120. Its color #c92a2a is 201, 42, 42.
  expect([...data.subarray(4 * (75 * width + 120), 4 * (75 * width + 120) + 3)]).toEqual([201, 42, 42]);
  // The photo is already 250 wide here, which makes 9250 with the new margin.
  await expect(
    expandImage(editor, 'image', { margins: { left: 9000, top: 0, right: 0, bottom: 0 } }),
  ).rejects.toThrow('The expanded image would be 9250 x 160 pixels');
});

test('lettering is replaced by text that fits its region, in height or in width', async () => {
  const editor = await start('image/png');
  const { doc } = editor;
  const replace = (text: string) => {
    const font = { family: 'Inter', weight: 400, style: 'normal' as const };
    const answer = { color: '#c92a2a', background: '#ffffff' };
    const wanted = {
      sources: [doc.get('image')!],
      rect: { x: 50, y: 40, w: 400, h: 60 },
      text,
      font,
      answer,
    };
    const id = doc.transact('Replace', () => replaceWithMatchedText(editor, { ...wanted, cover: true }));
    const { fontSize } = (doc.get(id) as TextNode).char;
    const { x, w } = editor.nodeBounds(id)!;
    // The region spans 50 to 450, with 15 units of slack on either side.
    expect([x > 35, x + w < 465]).toEqual([true, true]);
    return fontSize;
  };
  // The short text is limited by the height of the region and the long one by its width, so both
  // ratios of the fitting are exercised.
  expect(replace('MENU')).toBeGreaterThan(2 * replace('MENU OF THE DAY IN OUR SMALL RESTAURANT'));
});
