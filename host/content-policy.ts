import { createHash } from 'node:crypto';

/**
 * What the page may load, as a header: everything from this host or made by the page itself, and pictures from
 * elsewhere too, since drawings may link to some. `page` is the text of a page whose own scripts may run.
 */
export function contentPolicy(page = ''): string {
  const ownScripts = [...page.matchAll(/<script>(.*?)<\/script>/gs)].map(
    ([, script]) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
  );
  return [
    "default-src 'self' data: blob:",
    ["script-src 'self' blob: 'wasm-unsafe-eval'", ...ownScripts].join(' '),
    "style-src 'self' data: blob: 'unsafe-inline'",
    "img-src 'self' data: blob: https:",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'self'",
    "frame-ancestors 'self'",
  ].join('; ');
}
