import { mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { noteRunningHost, refuseSecondHost } from './one-host';

it('a host on another machine that shares the folder is noticed for as long as it runs', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessary-one-'));
  const note = join(folder, 'running.json');
  const end = await noteRunningHost(folder, 4680, '127.0.0.1', 20);
  const here = JSON.parse(await readFile(note, 'utf8'));
  const there = async (beat: number) => {
    await writeFile(`${note}.part`, JSON.stringify({ ...here, computer: 'studio', beat }));
    await rename(`${note}.part`, note);
  };
  end();
  await refuseSecondHost(folder, 20);
  await there(1);
  let isRunning = true;
  const beating = (async () => {
    for (let beat = 2; isRunning; beat++) await there(beat);
  })();
  await expect(refuseSecondHost(folder, 20)).rejects.toThrow('on the computer studio');
  isRunning = false;
  await beating;
  await there(1);
  // It was killed.
  await refuseSecondHost(folder, 20);
  await rm(folder, { recursive: true });
});
