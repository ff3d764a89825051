import { createHash } from 'node:crypto';

const OWN_POLICY = /<meta http-equiv="Content-Security-Policy"/i;

const FRAMES = "frame-ancestors 'self'";

/**
 * What a page may load, as a header: everything from this host or made by the page itself, and pictures from elsewhere
 * too, since drawings may link to some. `page` is the text of a page whose own scripts may run. One that states a policy
 * by itself, such as a sandbox for scripts, is held to that alone.
 */
export function contentPolicy(page = ''): string {
  if (OWN_POLICY.test(page)) return FRAMES;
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
    FRAMES,
  ].join('; ');
}
