import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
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

/** Files that are compressed already. */
const COMPRESSED = new Set(['.png', '.woff2', '.woff']);

/** Marks the page as served by a host that stores files, and names its build. */
const signOf = (page: string) => `<meta name="tessary-host" content="${buildOf(page)}" />`;

/** Identifies a build. `index.html` names all other files by their content hashes, so its hash is enough. */
const buildOf = (page: string) => createHash('sha256').update(page).digest('base64url').slice(0, 12);

/**
 * Returns a function that tells whether a page's build is current. Builds present at the start of the host or
 * on disk now are current, and so are pages that name none.
 */
export function currentPages(folder: string): (build: string) => boolean {
  const present = () => {
    try {
      return buildOf(readFileSync(join(folder, 'index.html'), 'utf8'));
    } catch {
      return null;
    }
  };
  const started = present();
  return build => !build || !started || build === started || [null, build].includes(present());
}

/** Sends a file of the built page. Needs no access check, since these files hold no user data. */
export async function servePage(folder: string, path: string, response: ServerResponse): Promise<void> {
  const file = join(folder, fileName(path));
  const stats = file.startsWith(folder + sep) ? await stat(file).catch(() => null) : null;
  if (!stats?.isFile()) throw new HostError(404, 'no_page', 'There is no such page.');
  const type = TYPES[extname(file)] ?? 'application/octet-stream';
  if (extname(file) === '.html') {
    const built = await readFile(file, 'utf8');
    const page = built.replace('</title>', `</title>\n    ${signOf(built)}`);
    response.setHeader('Content-Security-Policy', contentPolicy(page));
    response.writeHead(200, { 'Content-Type': type, 'Cache-Control': 'no-cache' }).end(page);
    return;
  }
  // Built files have a content hash in their names.
  const lasts = file.startsWith(join(folder, 'assets')) ? 'max-age=31536000, immutable' : 'no-cache';
  const { host = '', 'accept-encoding': accepted = '' } = response.req.headers;
  // For browsers on this machine, compressing takes longer than it saves. Others use the name of a proxy.
  const isFar = !host.startsWith('127.0.0.1');
  const packs = isFar && !COMPRESSED.has(extname(file)) && /\bgzip\b/.test(accepted);
  const bytes = await bytesOf(file, stats.mtimeMs, packs);
  if (packs) response.setHeader('Content-Encoding', 'gzip');
  response.setHeader('Vary', 'Accept-Encoding');
  response.writeHead(200, { 'Content-Type': type, 'Content-Length': bytes.length, 'Cache-Control': lasts });
  response.end(bytes);
}

/**
 * Caches requested files, a few megabytes in all. Reading and compressing them for every stranger would slow
 * down everybody else.
 */
const kept = new Map<string, { changed: number; bytes: Promise<Buffer> }>();

function bytesOf(file: string, changed: number, packs: boolean): Promise<Buffer> {
  const key = `${packs} ${file}`;
  const known = kept.get(key);
  if (known?.changed === changed) return known.bytes;
  const bytes = packs ? readFile(file).then(promisify(gzip)) : readFile(file);
  kept.set(key, { changed, bytes });
  bytes.catch(() => kept.delete(key));
  return bytes;
}

function fileName(path: string): string {
  try {
    return normalize(decodeURIComponent(path)).replace(/^[/\\]+/, '') || 'index.html';
  } catch {
    throw new HostError(400, 'invalid_path', 'This is no address.');
  }
}
