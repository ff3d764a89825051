/*
 * Drives `WorkerJobs` with a staged worker that lives in the same thread. `jobs` builds a queue
 * that records each worker it starts in `started`, and each posted job ends up in `receive`, which
 * a test can replace to answer, fail or stay silent. The tests then compare how the promises
 * settle with which workers were ended.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isCanceled } from './long-work';
import { WorkerJobs } from './worker-jobs';

type Staged = InstanceType<typeof StagedWorker>;

/** Replaces the worker. Each test decides what happens to the jobs. */
class StagedWorker extends EventTarget {
  isEnded = false;

  postMessage(job: string) {
    // The microtask lets `postMessage` return before any reply, as with a real worker.
    queueMicrotask(() => receive(this, job));
  }
  say(data: unknown) {
    // A terminated worker delivers no more messages, so late answers vanish here.
    if (!this.isEnded) this.dispatchEvent(new MessageEvent('message', { data }));
  }
  terminate() {
    this.isEnded = true;
  }
}

let started: Staged[];
let receive: (worker: Staged, job: string) => void;
const inPage = vi.fn(async (job: string) => `${job} in the page`);

const jobs = () =>
  new WorkerJobs<string, string>({
    start() {
      const worker = new StagedWorker();
      started.push(worker);
      // `WorkerJobs` adds its listeners only after `start` has returned, so a message sent right
      // away would be lost. This one still arrives before the first job is received.
      queueMicrotask(() => worker.say({ isReady: true }));
      return worker as unknown as Worker;
    },
    inPage,
    tooMuch: 'Too much.',
  });

const answer = (worker: Staged, job: string) => worker.say({ answer: `${job} done` });

beforeEach(() => {
  started = [];
  receive = answer;
  inPage.mockClear();
});
afterEach(() => vi.useRealTimers());

test('one worker answers all jobs in turn and tells how far each is', async () => {
  receive = (worker, job) => {
    worker.say({ share: 0.5 });
    // A reason other than 'fault' or 'memory' becomes a `UserError` and keeps the worker, hence a
    // single start for three jobs.
    if (job === 'b') worker.say({ failure: 'This file has no pages.', reason: 'told' });
    else answer(worker, job);
  };
  const shares: number[] = [];
  const both = jobs();
  const answers = ['a', 'b', 'c'].map(job => both.run(job, { onProgress: share => shares.push(share) }));
  expect(await Promise.allSettled(answers)).toMatchObject([
    { value: 'a done' },
    { reason: { name: 'UserError', message: 'This file has no pages.' } },
    { value: 'c done' },
  ]);
  expect([started.length, shares]).toEqual([1, [0.5, 0.5, 0.5]]);
});

test('cancelling ends the job that is under way, and the others go on in a new worker', async () => {
  receive = (worker, job) => job !== 'endless' && answer(worker, job);
  const cancelling = new AbortController();
  const { signal } = cancelling;
  const all = jobs();
  const results = Promise.allSettled([
    all.run('endless', { signal }),
    all.run('waiting', { signal }),
    all.run('wanted'),
  ]);
  // Lets the queued microtasks run, so that 'endless' has reached its worker before the abort.
  await Promise.resolve();
  // The abort listeners run in the order of the jobs. Dropping 'endless' starts 'waiting' in a
  // second worker, which is ended at once by the next listener, so 'wanted' gets a third.
  cancelling.abort();
  const [first, second, third] = await results;
  expect([first, second].map(end => end.status === 'rejected' && isCanceled(end.reason))).toEqual([
    true,
    true,
  ]);
  expect(third).toMatchObject({ value: 'wanted done' });
  expect(started[0].isEnded).toBe(true);
  await expect(all.run('late', { signal })).rejects.toSatisfy(isCanceled);
});

test.each<[string, (worker: Staged) => void]>([
  ['falls silent', () => {}],
  ['dies', worker => worker.dispatchEvent(new Event('error', { cancelable: true }))],
])('a worker that %s is replaced, and the job that does it to two is given up', async (_, fail) => {
  vi.useFakeTimers();
  receive = (worker, job) => (job === 'bad' ? fail(worker) : answer(worker, job));
  const all = jobs();
  const results = Promise.allSettled([all.run('bad'), all.run('good')]);
  // Each silent worker is given up after 60,000 ms, so two of them take 120,000. The worker that
  // dies has already reported that it is ready, so its error leads to a new worker and not to the
  // page.
  await vi.advanceTimersByTimeAsync(130_000);
  expect(await results).toMatchObject([
    { reason: { name: 'UserError', message: 'Too much.' } },
    { value: 'good done' },
  ]);
  expect(started.map(worker => worker.isEnded)).toEqual([true, true, false]);
  expect(inPage).not.toHaveBeenCalled();
});

test('a job that runs out of memory is told at once, and its worker is let go', async () => {
  receive = (worker, job) =>
    job === 'huge'
      ? worker.say({ failure: 'Array buffer allocation failed', reason: 'memory' })
      : answer(worker, job);
  const all = jobs();
  await expect(all.run('huge')).rejects.toThrow('Too much.');
  expect(await all.run('small')).toBe('small done');
  // The worker is dismissed without a second try, so 'small' needs a new one.
  expect(started.map(worker => worker.isEnded)).toEqual([true, false]);
});

test('where no worker can be had, the page does the jobs', async () => {
  const none = new WorkerJobs<string, string>({
    start: () => {
      throw new Error('Refused by the content policy');
    },
    inPage,
    tooMuch: '',
  });
  // The failed start is remembered, so 'b' goes to the page without another attempt.
  expect(await Promise.all([none.run('a'), none.run('b')])).toEqual(['a in the page', 'b in the page']);
});
