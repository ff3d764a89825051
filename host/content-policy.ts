import { createHash } from 'node:crypto';

const OWN_POLICY = /<meta http-equiv="Content-Security-Policy"/i;

const FRAMES = "frame-ancestors 'self'";

/**
 * Returns the Content-Security-Policy header: resources from this host or made by the page itself, and images
 * from anywhere, since drawings may link to them. Inline scripts of `page` are allowed by their hashes. A
 * page with a policy of its own, such as the script sandbox, only gets the rule about frames.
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
