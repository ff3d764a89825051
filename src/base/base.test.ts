/*
 * Pins the order in which an emitter calls its listeners, the effect of removing one, and the
 * repeatability of seeded random numbers.
 */
import { expect, it } from 'vitest';
import { Emitter } from './emitter';
import { seededRandom } from './random';

it('an emitter calls its listeners in order until they are removed', () => {
  const events = new Emitter<{ moved: number }>();
  const heard: string[] = [];
  const stop = events.on('moved', x => heard.push(`a${x}`));
  events.on('moved', x => heard.push(`b${x}`));
  events.emit('moved', 1);
  stop();
  events.emit('moved', 2);
  expect(heard).toEqual(['a1', 'b1', 'b2']);
});

it('a listener that another one has just removed is not called', () => {
  const events = new Emitter<{ moved: undefined }>();
  const heard: string[] = [];
  // `stop` is read only when the event fires, after the next line has assigned it.
  events.on('moved', () => stop());
  const stop = events.on('moved', () => heard.push('late'));
  events.emit('moved');
  expect(heard).toEqual([]);
});

it('a seed always gives the same numbers', () => {
  const [a, b] = [seededRandom(7), seededRandom(7)];
  expect([a(), a(), a()]).toEqual([b(), b(), b()]);
  // Two equal generators would still agree after a change of algorithm; this fixed value wouldn't.
  expect(seededRandom(1)()).toBeCloseTo(0.6270739405881613, 15);
});
