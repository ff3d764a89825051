import { rmSync } from 'node:fs';
import { readFile, rename, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';

/** Who runs on a folder, as it stands there for whoever starts next. */
interface RunningHost {
  pid: number;
  /** The machine on which that is a process. */
  computer: string;
  /** Where it listens. */
  address: string;
  port: number;
  /** Changes for as long as it runs: other machines, which may share the folder, can't see its process. */
  beat: number;
}

/** How long a host that is busy may take to answer the knock, in milliseconds. */
const PATIENCE = 5000;

/** Milliseconds after which a host notes that it still runs. */
const BEAT = 10_000;

const noteIn = (hostFolder: string) => join(hostFolder, 'running.json');

/**
 * Refuses a folder on which another host runs: each would write the list of people as it knows it, and damage the drawings
 * that are shared. What a host that has ended left behind doesn't count, also when another program has got its number since.
 */
export async function refuseSecondHost(hostFolder: string, beat = BEAT): Promise<void> {
  const { pid, computer, address, port, beat: last } = await notedIn(hostFolder);
  if (!pid || !port) return;
  const isHere = computer === hostname();
  const isRunning = async () => {
    if (isHere) return isAlive(pid) && isListening(port, address);
    if (last === undefined) return false;
    await setTimeout(2.5 * beat);
    return (await notedIn(hostFolder)).beat !== last;
  };
  if (!(await isRunning())) return;
  const place = isHere ? `process ${pid}, port ${port}` : `on the computer ${computer}`;
  throw new Error(
    `Another Tessary runs on this folder (${place}). ` +
      'End that first, or name another folder in TESSARY_FOLDER.',
  );
}

async function notedIn(hostFolder: string): Promise<Partial<RunningHost>> {
  const noted = await readFile(noteIn(hostFolder), 'utf8')
    .then(JSON.parse)
    .catch(() => null);
  return noted ?? {};
}

/** Notes that this host runs on the folder from now on. Answers what ends that. */
export async function noteRunningHost(
  hostFolder: string,
  port: number,
  listen: string,
  beat = BEAT,
): Promise<() => void> {
  const address = /^(0\.0\.0\.0|::)$/.test(listen) ? 'localhost' : listen;
  const note = noteIn(hostFolder);
  const write = async () => {
    const host: RunningHost = { pid: process.pid, computer: hostname(), address, port, beat: Date.now() };
    // Nobody is to find half of it.
    await writeFile(`${note}.part`, JSON.stringify(host), { mode: 0o600 });
    await rename(`${note}.part`, note);
  };
  await write();
  // Without a disk, nobody else can start on it either.
  const beating = setInterval(() => write().catch(() => {}), beat).unref();
  const end = () => {
    clearInterval(beating);
    process.off('exit', end);
    rmSync(note, { force: true });
  };
  process.once('exit', end);
  return end;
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
