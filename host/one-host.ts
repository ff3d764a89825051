import { rmSync } from 'node:fs';
import { readFile, rename, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';

/** The note that a running host leaves in its folder for others that start. */
interface RunningHost {
  pid: number;
  /** The name of the machine on which the process runs. */
  computer: string;
  /** The address on which it listens. */
  address: string;
  port: number;
  /** A time that is updated while the host runs. Other machines sharing the folder can't see its process. */
  beat: number;
}

/** How long a busy host may take to accept a connection, in milliseconds. */
const PATIENCE = 5000;

/** Interval between updates of the note, in milliseconds. */
const BEAT = 10_000;

const noteIn = (hostFolder: string) => join(hostFolder, 'running.json');

/**
 * Throws when another host runs on this folder: both would overwrite the list of people and damage shared
 * drawings. Ignores the note of a host that has ended, even if another program has its process id by now.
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

/** Notes that this host runs on the folder and keeps the note current. Returns a function that removes it. */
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
    // Written to another file first, so that nobody reads half of it.
    await writeFile(`${note}.part`, JSON.stringify(host), { mode: 0o600 });
    await rename(`${note}.part`, note);
  };
  await write();
  // Errors don't matter: if the disk is gone, no other host can start on it either.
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
    // The process exists but belongs to another user.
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
