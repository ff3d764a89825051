import { homedir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { startHost } from './server';

/**
 * Runs Tessary on this machine. Settings: `TESSARY_FOLDER` for the user's files (`Tessary` in the home folder
 * without it) and `TESSARY_PORT` (4680).
 */
const folder = process.env.TESSARY_FOLDER || join(homedir(), 'Tessary');
const port = Number(process.env.TESSARY_PORT || 4680);
const page = join(dirname(fileURLToPath(import.meta.url)), '..', 'page');

try {
  const onEntered = (next: string) => console.log(`Another browser can open ${next}`);
  const { address } = await startHost({ page, folder, port, username: accountName(), onEntered });
  console.log(`Tessary runs at ${address}\nYour files are in ${folder}`);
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
