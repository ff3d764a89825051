import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { contentPolicy } from './content-policy';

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

/** What the host tells its page, in the page itself. */
export interface PageSecrets {
  token: string;
  username: string;
  /** Where the user's files lie on the disk. */
  folder: string;
}

export interface StartPage {
  /** Whether this browser may have it; else it has got another answer. */
  admits(): boolean;
  secrets: PageSecrets;
}

/** Answers with a file of the built page. The start page carries the token that other pages can't read. */
export async function servePage(
  folder: string,
  path: string,
  response: ServerResponse,
  start: StartPage,
): Promise<void> {
  const relative = normalize(decodeURIComponent(path)).replace(/^[/\\]+/, '') || 'index.html';
  const file = join(folder, relative);
  const stats = relative.split(/[/\\]/).includes('..') ? null : await stat(file).catch(() => null);
  if (!stats?.isFile()) {
    response.writeHead(404, { 'Content-Type': 'text/plain' }).end('Not found');
    return;
  }
  const type = TYPES[extname(file)] ?? 'application/octet-stream';
  if (relative === 'index.html') {
    if (!start.admits()) return;
    const meta = `<meta name="tessary-host" content="${attribute(JSON.stringify(start.secrets))}" />`;
    const page = (await readFile(file, 'utf8')).replace('</title>', () => `</title>\n    ${meta}`);
    response.setHeader('Content-Security-Policy', contentPolicy(page));
    response.writeHead(200, { 'Content-Type': type, 'Cache-Control': 'no-store' }).end(page);
    return;
  }
  // Built files carry a hash of their content in their names.
  const lasts = relative.startsWith('assets') ? 'max-age=31536000, immutable' : 'no-cache';
  response.writeHead(200, { 'Content-Type': type, 'Content-Length': stats.size, 'Cache-Control': lasts });
  await pipeline(createReadStream(file), response);
}

const attribute = (text: string) => text.replace(/&/g, '&amp;').replace(/"/g, '&quot;').replace(/</g, '&lt;');
