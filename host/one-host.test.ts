import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { noteRunningHost, refuseSecondHost } from './one-host';

it('a host on another machine that shares the folder is noticed for as long as it runs', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessary-one-'));
  const note = join(folder, 'running.json');
  const end = await noteRunningHost(folder, 4680, '127.0.0.1', 20);
  const here = JSON.parse(await readFile(note, 'utf8'));
  const there = (beat: number) => writeFile(note, JSON.stringify({ ...here, computer: 'studio', beat }));
  end();
  await refuseSecondHost(folder, 20);
  await there(1);
  const beating = setInterval(() => void there(Date.now()), 5);
  await expect(refuseSecondHost(folder, 20)).rejects.toThrow('on the computer studio');
  clearInterval(beating);
  await there(1);
  // It was killed.
  await refuseSecondHost(folder, 20);
  await rm(folder, { recursive: true });
});
