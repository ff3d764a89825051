import { describe, expect, test } from 'vitest';
import type { GradientPaint, RadialPaint } from '../../../core/document/paint-types';
import type { Matrix } from '../../../core/geometry/types';
import { PdfLexer, textBytes } from '../../../engines/pdf/objects/lexer';
import { PdfParser } from '../../../engines/pdf/objects/parser';
import type { PdfValue } from '../../../engines/pdf/objects/values';
import { FileColors } from './file-colors';
import { meshesFromShading } from './mesh-shadings';
import { SIMPLIFIED_SHADINGS, shadingToGradient } from './shading-gradients';

const parse = (text: string) => new PdfParser(new PdfLexer(textBytes(text))).getObj() as PdfValue;
const EVEN = '<< /FunctionType 2 /C0 [1 0 0] /C1 [0 0 1] >>';
const FLIPPED: Matrix = [1, 0, 0, -1, 0, 100];

function gradient(entries: string, matrix: Matrix = FLIPPED, warn?: (text: string) => void) {
  const shading = parse(
    `<< /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 100 0] /Extend [true true] /Function ${EVEN} ${entries} >>`,
  );
  return shadingToGradient(null, shading, matrix, 1, warn) as GradientPaint;
}
const look = ({ stops }: GradientPaint) =>
  stops.map(({ offset, color, opacity }) => [offset, color, opacity]);

describe('gradients', () => {
  test('run where the page shows them', () => {
    expect(gradient('')).toMatchObject({ type: 'linear', x1: 0, y1: 100, x2: 100, y2: 100, angle: 0 });
    expect(look(gradient(''))).toEqual([
      [0, '#ff0000', 1],
      [1, '#0000ff', 1],
    ]);
    const focus = gradient('/ShadingType 3 /Coords [50 60 0 50 50 50]') as RadialPaint;
    expect(focus).toMatchObject({ type: 'radial', x1: 50, y1: 50, x2: 100, y2: 50 });
    // The focus is above the center.
    expect(focus.focal![1]).toBeLessThan(0);
  });

  test('keep their hard edges, their ends and every color between them', () => {
    const stitched = (bounds: string, second = EVEN) =>
      `/Function << /FunctionType 3 /Domain [0 1] /Bounds [${bounds}] /Encode [0 1 0 1 0 1] /Functions [${EVEN} ${second} ${EVEN}] >>`;
    expect(look(gradient(stitched('.5 .5')))).toEqual([
      [0, '#ff0000', 1],
      [0.5, '#0000ff', 1],
      [0.5, '#ff0000', 1],
      [1, '#0000ff', 1],
    ]);
    const halves = stitched('.5 .5').replace('/Function ', '');
    expect(look(gradient(stitched('.2 .8', halves))).map(([offset]) => offset)).toEqual([
      0, 0.2, 0.2, 0.5, 0.5, 0.8, 0.8, 1,
    ]);
    expect(look(gradient('/Extend [false true]')).slice(0, 2)).toEqual([
      [0, '#ff0000', 0],
      [0, '#ff0000', 1],
    ]);
    const bent = gradient('/Function << /FunctionType 2 /C0 [0 0 0] /C1 [1 1 1] /N 2 >>').stops;
    expect(bent.length).toBeGreaterThan(5);
    expect(bent.length).toBeLessThan(20);
  });

  test('between circles that lie beside each other are cones', () => {
    const cone = (entries: string) => gradient(`/ShadingType 3 ${entries}`, FLIPPED) as RadialPaint;
    expect(cone('/Coords [20 50 5 80 50 20]').focal).toEqual([-3, 0]);
    expect(cone('/Coords [61 50 0 80 50 20] /Extend [false false]').focal).toEqual([-0.95, 0]);
  });

  test('run outwards, also when the larger circle comes first', () => {
    const inwards = gradient('/ShadingType 3 /Coords [50 50 50 50 50 0]') as RadialPaint;
    expect(inwards).toMatchObject({ x1: 50, x2: 100 });
    expect(look(inwards)).toEqual([
      [0, '#0000ff', 1],
      [1, '#ff0000', 1],
    ]);
  });

  test('keep their inks', () => {
    const colors = new FileColors();
    const ink = '[/Separation /Gold /DeviceCMYK << /FunctionType 2 /C0 [0 0 0 0] /C1 [0 .2 1 0] >>]';
    const shading = parse(
      `<< /ShadingType 2 /ColorSpace ${ink} /Coords [0 0 9 0] /Function << /FunctionType 2 /C0 [.5] /C1 [1] >> /Extend [true true] >>`,
    );
    const { stops } = shadingToGradient(null, shading, FLIPPED, 1, undefined, { colors }) as GradientPaint;
    const swatch = colors.spots.get('Gold')!;
    expect(swatch).toMatchObject({ spot: true, global: true, spotCmyk: { c: 0, m: 20, y: 100, k: 0 } });
    expect(stops).toMatchObject([{ swatchId: swatch.id, tint: 0.5 }, { swatchId: swatch.id }]);
  });

  test('are one color where there is none, and say so', () => {
    const warnings: string[] = [];
    expect(gradient('/ShadingType 9', FLIPPED, text => warnings.push(text))).toMatchObject({
      color: '#800080',
    });
    expect(warnings).toEqual([SIMPLIFIED_SHADINGS]);
    expect(gradient('/Coords [5 5 5 5]')).toMatchObject({ type: 'solid', color: '#0000ff' });
  });
});

/** Creates a mesh shading with 8 bits per number from hexadecimal data. */
const mesh = (type: number, hex: string, more = '') =>
  parse(
    `<< /ShadingType ${type} /ColorSpace /DeviceGray /BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8
        /Decode [0 255 0 255 0 1] /Filter /AHx ${more} >> stream\n${hex}>\nendstream`,
  );
const hex = (...bytes: number[]) => bytes.map(byte => byte.toString(16).padStart(2, '0')).join('');
/** Returns a flat patch of 30 by 30 with these grays at its corners. */
const square = (x: number, y: number, grays: number[]) => {
  const border = [
    ...[0, 10, 20, 30].map(d => [x, y + d]),
    ...[10, 20, 30].map(d => [x + d, y + 30]),
    ...[20, 10, 0].map(d => [x + 30, y + d]),
    ...[20, 10].map(d => [x + d, y]),
  ];
  return hex(0, ...border.flat(), ...grays);
};

describe('meshes', () => {
  const meshesOf = (value: PdfValue) => meshesFromShading(null, value, [1, 0, 0, 1, 0, 0])!.meshes;

  test('patches side by side are one grid, others are objects of their own', () => {
    const grid = [square(0, 0, [0, 85, 170, 85]), square(30, 0, [85, 170, 255, 170])].join('');
    const [one, ...others] = meshesOf(mesh(6, grid));
    expect(others).toEqual([]);
    expect([one.rows, one.cols].sort()).toEqual([1, 2]);
    expect(one.points.find(({ x, y }) => x === 30 && y === 30)).toMatchObject({ c: '#aaaaaa' });
    const apart = meshesOf(mesh(6, square(0, 0, [0, 0, 0, 0]) + square(99, 0, [0, 0, 0, 0])));
    expect(apart.map(({ points }) => points.length)).toEqual([4, 4]);
  });

  test('triangles and rows of points are meshes, too', () => {
    const triangles = hex(0, 0, 0, 0, 0, 9, 0, 99, 0, 0, 9, 200, 1, 9, 9, 255);
    expect(meshesOf(mesh(4, triangles)).length).toBe(2);
    expect(meshesFromShading(null, mesh(4, hex(1, 0, 0, 0)), FLIPPED)).toBeNull();
    const points = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9].flatMap(i => [i % 3, Math.floor(i / 3), i]);
    expect(meshesOf(mesh(5, hex(...points), '/VerticesPerRow 3'))).toMatchObject([{ rows: 2, cols: 2 }]);
  });

  test('thousands of triangles are a picture', () => {
    const triangle = hex(0, 0, 0, 255, 0, 90, 0, 255, 0, 0, 60, 255);
    const { meshes, picture } = meshesFromShading(null, mesh(4, triangle.repeat(4001)), [1, 0, 0, 1, 0, 0])!;
    expect(meshes).toEqual([]);
    expect(picture).toMatchObject({ width: 180, height: 120 });
    expect([...picture!.data.subarray(0, 4), picture!.data.at(-1)]).toEqual([255, 255, 255, 255, 0]);
  });
});
