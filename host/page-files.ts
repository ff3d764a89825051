import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { contentPolicy } from './content-policy';
import { HostError } from './host-error';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
};

/** By which the page knows that it can ask this host for files. */
const SIGN = '<meta name="tessary-host" />';

/** Answers with a file of the built page. Anybody may have those, since there is nothing of anybody in them. */
export async function servePage(folder: string, path: string, response: ServerResponse): Promise<void> {
  const file = join(folder, fileName(path));
  const stats = file.startsWith(folder + sep) ? await stat(file).catch(() => null) : null;
  if (!stats?.isFile()) throw new HostError(404, 'no_page', 'There is no such page.');
  const type = TYPES[extname(file)] ?? 'application/octet-stream';
  if (extname(file) === '.html') {
    const page = (await readFile(file, 'utf8')).replace('</title>', `</title>\n    ${SIGN}`);
    response.setHeader('Content-Security-Policy', contentPolicy(page));
    response.writeHead(200, { 'Content-Type': type, 'Cache-Control': 'no-cache' }).end(page);
    return;
  }
  // Built files carry a hash of their content in their names.
  const lasts = file.startsWith(join(folder, 'assets')) ? 'max-age=31536000, immutable' : 'no-cache';
  response.writeHead(200, { 'Content-Type': type, 'Content-Length': stats.size, 'Cache-Control': lasts });
  await pipeline(createReadStream(file), response);
}

function fileName(path: string): string {
  try {
    return normalize(decodeURIComponent(path)).replace(/^[/\\]+/, '') || 'index.html';
  } catch {
    throw new HostError(400, 'invalid_path', 'This is no address.');
  }
}
