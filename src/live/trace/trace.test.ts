/*
 * Checks the life of a trace object: making it from an image, drawing it, taking late results,
 * expanding, releasing and checking it as file content. No image is really traced: resultFor
 * supplies a small fixed result with the key that belongs to the given options. The tests share
 * doc, which is built anew before each.
 */
import { beforeEach, expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createImage } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { ImageNode, Node } from '../../core/document/node';
import { generateLive } from '../../core/live/generate-live';
import { registerLiveKind } from '../../core/live/live-kinds';
import { normalizeTraceOptions } from '../../engines/tracing/trace-options';
import { withSoundTrace } from './check-trace';
import { expandedTrace, generateTraceView } from './trace-artwork';
import {
  expandTraceObject,
  makeTraceObject,
  releaseTraceObject,
  storeTraceResult,
  updateTraceLive,
} from './trace-edits';
import { isTraceStale, type KeyedTraceResult, type TraceNode, traceResultKey } from './trace-object';

registerLiveKind('trace', {
  generate: generateTraceView,
  expandArtwork: expandedTrace,
});

let doc: Document;
const effects = [{ type: 'blur', radius: 3 }];
const change = <T>(edit: () => T) => doc.transact('Edit', edit);
/**
 * The key is made from doc as it is at the time of the call. The first shape has a hole and
 * becomes a compound path, the second is an open line, and the seam is drawn inside a group.
 */
const resultFor = (options: object): KeyedTraceResult => ({
  w: 10,
  h: 10,
  key: traceResultKey(doc, 'photo', options),
  shapes: [
    { f: '#ff0000', d: 'M0 0L10 0L10 10L0 10ZM2 2L2 4L4 4Z' },
    { s: '#000000', sw: 1, d: 'M1 1C2 1 3 2 3 3' },
  ],
  seams: [{ s: '#ff0000', sw: 1, d: 'M0 5L10 5' }],
  stats: { paths: 2, anchors: 9, colors: 2 },
});
const make = (options = {}) =>
  change(() => makeTraceObject(doc, 'i', { options, result: resultFor(options) })) as TraceNode;

beforeEach(() => {
  const image = createImage('photo', 100, 50, [1, 0, 0, 1, 20, 0], { id: 'i', opacity: 0.4, effects });
  doc = drawing(image);
});

test('a picture is in its trace as it was, and comes back from there', () => {
  const trace = make();
  expect(trace.children).toEqual(['i']);
  expect(change(() => releaseTraceObject(doc, trace.id))).toBe('i');
  // Opacity and effects are those given in beforeEach, so the way into the trace and back loses
  // neither.
  expect(doc.get('i')).toMatchObject({ parent: 'layer', opacity: 0.4, effects });
  expect(doc.has(trace.id)).toBe(false);
});

test('seams lie beneath all shapes but a ground', () => {
  const typesWith = (hasGround: boolean) => {
    const result = { ...resultFor({}), hasGround };
    const trace = change(() => makeTraceObject(doc, 'i', { options: {}, result })) as TraceNode;
    const types = (generateLive(doc, trace).items as Node[]).map(({ type }) => type);
    // Puts the image back so that the next call can trace 'i' again.
    change(() => releaseTraceObject(doc, trace.id));
    return types;
  };
  // The group of seams comes first, then the compound and the line. With a ground, the first shape
  // is that ground and changes places with the group.
  expect(typesWith(false)).toEqual(['group', 'compound', 'path']);
  expect(typesWith(true)).toEqual(['compound', 'group', 'path']);
});

test('shapes come to lie where the picture is, and stay when expanded, whatever the view', () => {
  const trace = make();
  const { items } = generateLive(doc, trace);
  expect(items).toHaveLength(3);
  change(() => updateTraceLive(doc, trace.id, { view: 'source' }));
  expect(generateLive(doc, doc.get(trace.id)!).items).toMatchObject([{ id: 'i' }]);
  // The view is still 'source' here, yet expanding gives the traced shapes.
  const group = change(() => expandTraceObject(doc, trace.id))!;
  // The lines beneath the fills stay behind.
  const [fill, line, ...others] = doc.children(group.id);
  expect(others).toEqual([]);
  expect(fill).toMatchObject({ type: 'compound', fill: { color: '#ff0000' }, stroke: null, strokeWidth: 1 });
  // The 10 by 10 result is stretched over the 100 by 50 image, which lies 20 to the right: the
  // corner 10,10 lands at 10 * 10 + 20 = 120 and 10 * 5 = 50.
  expect(doc.children(fill.id)[0].type === 'path' && doc.get(fill.children![0])).toMatchObject({
    anchors: [{ x: 20, y: 0 }, { x: 120, y: 0 }, { x: 120, y: 50 }, { x: 20 }],
  });
  expect(line).toMatchObject({ type: 'path', closed: false, fill: null, stroke: { color: '#000000' } });
  expect(doc.has('i')).toBe(false);
});

test('a late result belongs to the change that asked for it', () => {
  const { id } = make();
  change(() => updateTraceLive(doc, id, { options: normalizeTraceOptions({ paths: 20 }) }));
  expect(isTraceStale(doc, doc.get(id))).toBe(true);
  expect(storeTraceResult(doc, id, resultFor({}))).toBe(false);
  expect(storeTraceResult(doc, id, resultFor({ paths: 20 }))).toBe(true);
  // A single undo takes back the options together with the result stored for them. As separate
  // steps, it would leave the new options with an old result, which is stale.
  for (const step of [() => doc.undo(), () => doc.redo()]) {
    step();
    expect(isTraceStale(doc, doc.get(id))).toBe(false);
  }
});

test('shapes in the color of a swatch are linked to it', () => {
  const paint = { type: 'solid' as const, color: '#FF0000', ink: { c: 0, m: 100, y: 100, k: 0 } };
  change(() => doc.updateRoot({ swatches: [{ id: 'red', name: 'Red', paint, global: true }] as never }));
  const trace = make({ palette: 'swatches' });
  // Item 0 is the group of seams, so item 1 is the fill. The match ignores case: the shape says
  // #ff0000 and the swatch #FF0000.
  const fill = (generateLive(doc, trace).items as Node[])[1];
  expect(fill.fill).toEqual({ ...paint, swatchId: 'red' });
});

test('shades of gray are black ink in documents for a press', () => {
  change(() => doc.updateRoot({ colorMode: 'CMYK' }));
  const [, fill] = generateLive(doc, make({ mode: 'gray' })).items as Node[];
  expect(fill.fill).toEqual({
    type: 'solid',
    color: '#000000',
    mode: 'cmyk',
    cmyk: { c: 0, m: 0, y: 0, k: 100 },
  });
});

test('files: sound traces pass as they are, others are traced anew', () => {
  const trace = make() as unknown as Record<string, unknown>;
  expect(withSoundTrace(trace)).toBe(trace);
  const live = trace.live as Record<string, unknown>;
  // Each path is broken in its own way: no M at the start, a letter for a number, a missing
  // coordinate, not a string.
  for (const d of ['L1 1', 'M1 x', 'M1 1L2', 5]) {
    const result = { ...(live.result as object), shapes: [{ f: '#ff0000', d }] };
    const checked = withSoundTrace({ ...trace, live: { ...live, result, options: { paths: '7' } } });
    // The result is thrown away but the options are repaired: '7' becomes 7, and the missing
    // colors get the default of 12.
    expect(checked.live).toMatchObject({ result: null, options: { paths: 7, colors: 12 } });
  }
  expect((doc.get('i') as ImageNode).asset).toBe('photo');
});
