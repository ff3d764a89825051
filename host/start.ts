import { homedir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { serviceFromEnvironment } from './generative/service-settings';
import { startHost } from './server';

/**
 * Runs Tessary on this machine. Settings:
 * - `TESSARY_FOLDER`: the user's files (default: `Tessary` in the home folder).
 * - `TESSARY_PORT`: the port (default: 4680).
 * - `TESSARY_ADDRESS`: the https address of a proxy through which others connect.
 * - `TESSARY_LISTEN`: the network address to listen on, if the proxy runs on another machine.
 * - `TESSARY_AI_…`: the service for text and pictures.
 */
const folder = process.env.TESSARY_FOLDER || join(homedir(), 'Tessary');
const port = Number(process.env.TESSARY_PORT || 4680);
const { TESSARY_ADDRESS: address, TESSARY_LISTEN: listen } = process.env;
const page = join(dirname(fileURLToPath(import.meta.url)), '..', 'page');

// An error in one person's request must not end the host for everybody.
process.on('uncaughtException', error => console.error(error));

// `process.exit` runs the handler that removes the note about this host, so that the next start needn't wait.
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

/** The name of the system account, reduced to characters that are safe in a path. */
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
