import { Readable } from 'node:stream';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { parsedRequest, RequestBodies, type Sender } from './request-bodies';
import { Turns } from './turns';

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

const bytesOf = async (pieces: Buffer[]) => Buffer.concat(pieces).length;
const by = (sender: Sender) => async () => sender;

it('what guests have under way at once has one limit, which nobody else feels', async () => {
  const bodies = new RequestBodies(2000);
  let end = () => {};
  const isOver = new Promise<void>(resolve => (end = resolve));
  const first = bodies.read(Readable.from([Buffer.alloc(1500)]), by('editor'), () => isOver);
  const send = () => bodies.read(Readable.from([Buffer.alloc(1500)]), by('commenter'), bytesOf);
  await expect(send()).rejects.toMatchObject({ status: 503 });
  expect(await bodies.read(Readable.from([Buffer.alloc(9000)]), by('person'), bytesOf)).toBe(9000);
  end();
  await first;
  expect(await send()).toBe(1500);
  // A request in single bytes takes much more than these.
  const single = Readable.from(Array.from({ length: 520 }, () => Buffer.alloc(1)));
  await expect(bodies.read(single, by('editor'), bytesOf)).rejects.toMatchObject({ status: 503 });
});

it('large requests that never end leave room for the strokes of others', async () => {
  const bodies = new RequestBodies(400_000);
  const send = (size: number, answer: (pieces: Buffer[]) => Promise<unknown> = bytesOf) =>
    bodies.read(Readable.from([Buffer.alloc(size)]), by('editor'), answer);
  for (const _ of 'ab') void send(190_000, () => new Promise(() => {}));
  await expect(send(150_000)).rejects.toMatchObject({ status: 503 });
  expect(await send(50_000)).toBe(50_000);
});

it('a request that trickles ends, and one on a weak line arrives', async () => {
  const bodies = new RequestBodies();
  const arriving = async (size: number, seconds: number) => {
    async function* pieces() {
      for (let n = 0; n < 10; n++) {
        vi.advanceTimersByTime(seconds * 100);
        yield Buffer.alloc(size / 10);
      }
    }
    return bodies.read(Readable.from(pieces()), by('editor'), bytesOf);
  };
  expect(await arriving(10_000_000, 800)).toBe(10_000_000);
  await expect(arriving(1000, 300)).rejects.toMatchObject({ status: 408 });
});

it.each([
  ['stranger', 10_001, 403],
  ['commenter', 1_000_001, 403],
  ['editor', 17_000_001, 413],
] as const)('a %s is refused what is too large for what they may do', async (sender, size, status) => {
  const request = Readable.from([Buffer.alloc(size)]);
  await expect(new RequestBodies().read(request, by(sender), bytesOf)).rejects.toMatchObject({ status });
});

it('a guest can’t have millions of records made of a few bytes each', () => {
  const list = Buffer.from(`{"op":"sync","room":[${'{},'.repeat(1_200_000)}{}]}`);
  expect(() => parsedRequest(list, 'editor')).toThrow('Invalid JSON request.');
  expect(parsedRequest(list, 'person').op).toBe('sync');
});

it('whoever asks for much at once waits for others in between, also after a failure', async () => {
  const turns = new Turns();
  const done: string[] = [];
  const ask = (row: string, name: string) => turns.take(row, () => void done.push(name));
  const failed = turns.take('ann', () => {
    throw new Error('No.');
  });
  const all = [ask('ann', 'a1'), ask('ann', 'a2'), ask('ann', 'a3'), ask('ben', 'b1')];
  await expect(failed).rejects.toThrow('No.');
  await Promise.all(all);
  expect(done).toEqual(['b1', 'a1', 'a2', 'a3']);
});
