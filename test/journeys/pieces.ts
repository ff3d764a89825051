import { existsSync } from 'node:fs';
import { copyFile, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { gunzipSync } from 'node:zlib';
import { expect } from 'vitest';
import { type Artist, type Point, points } from './artist';
import { home } from './person';

const PIECES = fileURLToPath(new URL('./pieces', import.meta.url));
/** A whole piece is some hundred actions; on a busy machine that takes minutes. */
export const LONG = 600_000;
/** How far a color may be off, out of 255, once letters and edges have been blurred. */
const TOLERANCE = 24;
/** The line around an artboard, in pixels. */
const EDGE = 2;

/** A node of a stored document with what it holds. */
export interface StoredNode {
  children: StoredNode[];
  [field: string]: unknown;
}

/**
 * Compares a saved piece, open on the screen, with the document and the picture that are kept in `pieces/`. A piece
 * that isn't there is kept: delete both of its files to replace them, and look at the new ones.
 */
export async function expectPiece(hand: Artist, name: string, corners: string): Promise<void> {
  const saved = savedFile(name);
  const kept = join(PIECES, `${name}.tessary`);
  if (!existsSync(kept)) await copyFile(saved, kept);
  expect(await contentOf(saved)).toEqual(await contentOf(kept));

  const image = join(PIECES, `${name}.webp`);
  const [from, to] = points(corners);
  const [left, top] = hand.seen(from).map(place => Math.round(place) + EDGE);
  const [right, bottom] = hand.seen(to).map(place => Math.round(place) - EDGE);
  const area = [left, top, right - left, bottom - top];
  await hand.picture();
  if (!existsSync(image)) {
    const text = await hand.page.evaluate(([x, y, width, height]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      canvas.getContext('2d')!.drawImage(document.querySelector('.canvas-art')!, -x, -y);
      return canvas.toDataURL('image/webp', 0.9);
    }, area);
    await writeFile(image, Buffer.from(text.split(',')[1], 'base64'));
  }
  const expected = `data:image/webp;base64,${(await readFile(image)).toString('base64')}`;
  expect(await hand.page.evaluate(farthestColor, { expected, area })).toBeLessThan(TOLERANCE);
}

export const savedFile = (name: string) => join(home.folder, 'Documents/Tessary', `${name}.tessary`);

/** What the canvas shows at a point of the document: red, green and blue. */
export function colorAt(hand: Artist, point: Point): Promise<string> {
  return hand.page.evaluate(([x, y]) => {
    const canvas = document.querySelector<HTMLCanvasElement>('.canvas-art')!;
    const copy = new OffscreenCanvas(1, 1).getContext('2d')!;
    copy.drawImage(canvas, -Math.round(x), -Math.round(y));
    return copy.getImageData(0, 0, 1, 1).data.slice(0, 3).join();
  }, hand.seen(point));
}

/** What is drawn anew each time: it says which artwork this is, not how it looks. */
const CHANCE = new Set(['id', 'parent', 'seed']);

/**
 * The tree of a stored document, with numbers as exact as every machine calculates them. Instead of an id, which is
 * another one each time, stands the place at which it is first referred to.
 */
export async function contentOf(file: string): Promise<StoredNode> {
  const { nodes } = JSON.parse(gunzipSync(await readFile(file)).toString());
  const tree = (id: string): unknown => {
    const { children, ...node } = nodes[id];
    // Where a text stands is told by its place together with how it was moved since.
    if (node.type === 'text') {
      const [a, b, c, d, e, f] = node.transform;
      Object.assign(node, { x: a * node.x + c * node.y + e, y: b * node.x + d * node.y + f });
      node.transform = [a, b, c, d];
    }
    return { ...node, ...(children && { children: children.map(tree) }) };
  };
  const content = JSON.stringify(tree('root'));
  const ids = new Set(Object.keys(nodes));
  JSON.parse(content, (key, value) => void (key === 'id' && ids.add(value)));
  const places = new Map<string, string>();
  return JSON.parse(content, (key, value) => {
    if (CHANCE.has(key)) return undefined;
    // Some kept pieces have anchors rounded to four decimals.
    if (typeof value === 'number') return Math.round(Math.round(value * 1e4) / 100) / 100;
    if (!ids.has(value)) return value;
    if (!places.has(value)) places.set(value, `#${places.size}`);
    return places.get(value);
  });
}

/** Runs in the page: the largest difference between the canvas and a picture, both seen from afar. */
async function farthestColor({ expected, area }: { expected: string; area: number[] }): Promise<number> {
  const [x, y, width, height] = area;
  const block = 6;
  const image = new Image();
  image.src = expected;
  await image.decode();
  const fromAfar = (source: CanvasImageSource, left: number, top: number): number[] => {
    const context = new OffscreenCanvas(width, height).getContext('2d')!;
    context.drawImage(source, -left, -top);
    const sums: number[] = Array(Math.ceil(width / block) * Math.ceil(height / block) * 4).fill(0);
    context.getImageData(0, 0, width, height).data.forEach((value, i) => {
      const column = Math.floor(((i >> 2) % width) / block);
      const row = Math.floor((i >> 2) / width / block);
      sums[(row * Math.ceil(width / block) + column) * 4 + (i & 3)] += value / block ** 2;
    });
    return sums;
  };
  const kept = fromAfar(image, 0, 0);
  const shown = fromAfar(document.querySelector('.canvas-art')!, x, y);
  return shown.reduce((most, value, i) => Math.max(most, Math.abs(value - kept[i])), 0);
}
