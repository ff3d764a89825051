import { describe, expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createImage } from '../../core/document/create-node';
import type { Asset, ImageNode } from '../../core/document/node';
import type { Matrix } from '../../core/geometry/types';
import { type FoundLinks, linkStatus, listLinks } from './image-links';
import { linkFacts } from './link-facts';
import { atLinkedPath } from './linked-file';
import { type LinkPlacement, placedInstead } from './placement';

const picture = (width: number, height: number) => ({
  node: createImage('new', width, height),
  width,
  height,
});

const asset = (mime = 'image/png'): Asset => ({ data: `data:${mime};base64,AAAA`, mime });

describe('a picture takes the place of another', () => {
  test.each<[LinkPlacement, Matrix]>([
    ['fit', [2, 0, 0, 2, 50, 0]],
    ['fill', [4, 0, 0, 4, 0, -50]],
    ['stretch', [4, 0, 0, 2, 0, 0]],
    ['center', [2, 0, 0, 2, 50, 0]],
    ['transforms', [2, 0, 0, 2, 0, 0]],
  ])('%s', (placement, place) => {
    const image = createImage('old', 100, 50, [2, 0, 0, 2, 0, 0]);
    expect(placedInstead(image, picture(50, 50), placement).transform).toEqual(place);
  });

  test.each<LinkPlacement>(['fit', 'fill', 'stretch'])(
    'twelve times with %s, and is as large as the first',
    placement => {
      let image: ImageNode = createImage('old', 150, 100, [0, 1, -1, 0, 300, 40]);
      const sizes = new Set<string>();
      for (let i = 0; i < 12; i++) {
        const [w, h] = i % 2 ? [400, 300] : [300, 400];
        image = { ...image, ...placedInstead(image, picture(w, h), placement) };
        // As tools that move and scale do.
        image = { ...image, transform: image.transform.map(part => part * 1) as Matrix };
        const [a, b, c, d] = image.transform;
        sizes.add([Math.hypot(a, b) * w, Math.hypot(c, d) * h].map(Math.round).join(' × '));
      }
      const expected = {
        fit: ['75 × 100', '133 × 100'],
        fill: ['150 × 200', '150 × 113'],
        stretch: ['150 × 100'],
      }[placement as 'fit'];
      expect([...sizes]).toEqual(expected);
      image = { ...image, ...placedInstead(image, picture(75, 50), placement) };
      expect([image.frame, image.transform.map(part => Math.round(part * 1000) / 1000 + 0)]).toEqual([
        undefined,
        [0, 2, -2, 0, 300, 40],
      ]);
    },
  );

  test('that is stored lying', () => {
    const image = createImage('old', 100, 100);
    // 60 × 30 stored pixels, of which the turn makes 30 × 60.
    const turned = { node: createImage('new', 60, 30, [0, 1, -1, 0, 30, 0]), width: 30, height: 60 };
    const { transform, frame } = placedInstead(image, turned, 'fit');
    expect(transform.map(part => Math.round(part * 1000) / 1000 + 0)).toEqual([0, 1.667, -1.667, 0, 75, 0]);
    expect(frame).toMatchObject({ x: 0, w: 60 });
    expect([frame!.y, frame!.h].map(Math.round)).toEqual([-15, 60]);
  });
});

describe('the pictures of a document', () => {
  const doc = drawing(
    createImage('png', 100, 50, [3, 0, 0, 3, 0, 0], { id: 'b', name: 'b' }),
    createImage('jpeg', 100, 50, [0.25, -1e-9, 0, 0.25, 0, 0], {
      id: 'a',
      name: 'a',
      link: { source: 'url', url: 'https://pictures.example/Photo.jpg', name: 'Photo.jpg' },
    }),
    createImage('jpeg', 100, 50, undefined, {
      id: 'moved',
      name: 'd',
      link: { source: 'cirrane', path: '/ann/Photo.jpg', name: 'Photo.jpg' },
    }),
    createImage('gone', 100, 50, undefined, { id: 'gone', name: 'Z' }),
    createImage('far', 100, 50, undefined, { id: 'far', name: 'c' }),
  );
  doc.assets.set('png', asset());
  doc.assets.set('jpeg', asset('image/jpeg'));
  doc.assets.set('far', { data: 'https://pictures.example/far.png', external: true });
  const found: FoundLinks = new Map([
    ['a', 'modified'],
    ['moved', 'missing'],
  ]);

  test('are listed by the state of their files', () => {
    const ids = (filter: Parameters<typeof listLinks>[1]) =>
      listLinks(doc, { found, ...filter }).map(({ id }) => id);
    expect(ids({})).toEqual(['b', 'a', 'moved', 'gone', 'far']);
    expect(ids({ sort: 'name' })).toEqual(['b', 'far', 'a', 'moved', 'gone']);
    expect(ids({ sort: 'status' })).toEqual(['moved', 'gone', 'a', 'far', 'b']);
    expect(ids({ show: 'linked' })).toEqual(['far']);
    expect(linkStatus(doc, doc.get('a') as ImageNode)).toBe('linked');
  });

  test('are described for whoever prints them', () => {
    const facts = (id: string) => linkFacts(doc, doc.get(id) as ImageNode, found).map(row => row.join(': '));
    expect(facts('b')).toEqual([
      'Name: b',
      'Format: PNG',
      'Pixels: 100 x 50 px',
      'Placed Size: 300 pt x 150 pt',
      'Resolution: 24 ppi',
      'Scale: 300%',
      'Rotation: 0°',
      'File Size: 3 B',
      'Status: Embedded',
      'Note: Below 150 ppi: may print soft.',
    ]);
    expect(facts('a').slice(4)).toEqual([
      'Resolution: 288 ppi',
      'Scale: 25%',
      'Rotation: 0°',
      'File Size: 3 B',
      'Status: Linked and embedded',
      'Location: https://pictures.example/Photo.jpg',
      'Note: The linked file changed: choose Update Link.',
    ]);
    expect(facts('moved')).toContain('Note: The linked file is not where it was: choose Relink.');
    expect(facts('gone')).toContain('Status: Missing image data');
    expect(facts('far')).toContain('Status: Linked, not in the document');
  });
});

test('a path that is written as an address leads to its file', async () => {
  const look = async (place: string) => {
    if (place !== '/ann/50% off/Grüße 100%.png') throw Object.assign(new Error(), { code: 'not_found' });
    return place;
  };
  const source = { cirrane: null, beside: '/ann/50% off/Plan.tessary' };
  for (const path of ['Gr%C3%BC%C3%9Fe%20100%25.png', 'Grüße 100%.png'])
    expect(await atLinkedPath(source, path, look)).toBe('/ann/50% off/Grüße 100%.png');
});
