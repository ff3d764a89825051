import { homedir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { serviceFromEnvironment } from './generative/service-settings';
import { startHost } from './server';

/**
 * Runs Tessary on this machine. Settings: `TESSARY_FOLDER` for the user's files (`Tessary` in the home folder
 * without it), `TESSARY_PORT` (4680), `TESSARY_ADDRESS` for the https address of a proxy through which others come, and
 * `TESSARY_LISTEN` for the network from which that reaches this machine, when it runs on another one. `TESSARY_AI_…`
 * set up the service for texts and pictures.
 */
const folder = process.env.TESSARY_FOLDER || join(homedir(), 'Tessary');
const port = Number(process.env.TESSARY_PORT || 4680);
const { TESSARY_ADDRESS: address, TESSARY_LISTEN: listen } = process.env;
const page = join(dirname(fileURLToPath(import.meta.url)), '..', 'page');

// Others draw, too: what went wrong for one of them is told here, and ends nobody's work.
process.on('uncaughtException', error => console.error(error));

// With an end of its own the process takes back that it runs on the folder, and the next one needs no time to find out.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => process.exit());

try {
  const onEntered = (next: string) => console.log(`Another browser can open ${next}`);
  const username = accountName();
  const service = serviceFromEnvironment(process.env);
  const host = await startHost({ page, folder, port, address, listen, username, service, onEntered });
  console.log(`Tessary runs at ${host.address}\nYour files are in ${folder}`);
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  console.error(
    code === 'EADDRINUSE'
      ? `Port ${port} is taken. Is Tessary running already? TESSARY_PORT sets another port.`
      : `Tessary could not start: ${message}`,
  );
  process.exitCode = 1;
}

/** The name of the user's own account, as far as it can stand in a path. */
function accountName(): string {
  try {
    return (
      userInfo()
        .username.replace(/[^\p{L}\p{N}._-]+/gu, '-')
        .replace(/^\.+/, '') || 'local'
    );
  } catch {
    return 'local';
  }
}
