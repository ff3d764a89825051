import { readFile, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { hostname } from 'node:os';
import { join } from 'node:path';

/** Who runs on a folder, as it stands there for whoever starts next. */
interface RunningHost {
  pid: number;
  /** The machine on which that is a process. */
  computer: string;
  /** Where it listens. */
  address: string;
  port: number;
}

/** How long a host that is busy may take to answer the knock, in milliseconds. */
const PATIENCE = 5000;

const noteIn = (hostFolder: string) => join(hostFolder, 'running.json');

/**
 * Refuses a folder on which another host runs: each would write the list of people as it knows it. What a host that has ended
 * left behind doesn't count, also when another program has got its number since.
 */
export async function refuseSecondHost(hostFolder: string): Promise<void> {
  const noted = await readFile(noteIn(hostFolder), 'utf8')
    .then(JSON.parse)
    .catch(() => null);
  const { pid, computer, address, port } = (noted ?? {}) as Partial<RunningHost>;
  if (!pid || !port || computer !== hostname() || !isAlive(pid) || !(await isListening(port, address)))
    return;
  throw new Error(
    `Another Tessary runs on this folder (process ${pid}, port ${port}). ` +
      'End that first, or name another folder in TESSARY_FOLDER.',
  );
}

/** Notes that this host runs on the folder from now on. */
export async function noteRunningHost(hostFolder: string, port: number, listen: string): Promise<void> {
  const address = /^(0\.0\.0\.0|::)$/.test(listen) ? 'localhost' : listen;
  const host: RunningHost = { pid: process.pid, computer: hostname(), address, port };
  await writeFile(noteIn(hostFolder), JSON.stringify(host), { mode: 0o600 });
}

function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    // It is there, and somebody else's.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

function isListening(port: number, host?: string): Promise<boolean> {
  return new Promise(resolve => {
    const line = connect({ port, host, timeout: PATIENCE });
    const answer = (isThere: boolean) => () => {
      line.destroy();
      resolve(isThere);
    };
    line.on('connect', answer(true)).on('error', answer(false)).on('timeout', answer(false));
  });
}
