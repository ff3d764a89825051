import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';

const PAGE = 'dist/page';

/** The scripts that the page asks for before any of them has run. */
function startScripts(): string[] {
  const found = new Set<string>();
  const visit = (text: string, pattern: RegExp, folder: string): void => {
    for (const [, path] of text.matchAll(pattern)) {
      const file = join(folder, path);
      if (found.has(file)) continue;
      found.add(file);
      visit(
        readFileSync(join(PAGE, file), 'utf8'),
        /\b(?:from|import)\s*["'](\.\/[^"']+\.js)["']/g,
        'assets',
      );
    }
  };
  visit(readFileSync(join(PAGE, 'index.html'), 'utf8'), /(?:src|href)="\.\/([^"]+\.js)"/g, '');
  return [...found];
}

/**
 * Nobody waits for features before the first stroke: their tools, panels, dialogs, commands and artwork come when they
 * are needed (ARCHITECTURE.md, "On first use"). `node scripts/start-script.mjs` tells what is in it.
 */
test('the start script stays small, however many features there are', () => {
  const scripts = startScripts();
  expect(scripts).not.toEqual([]);
  const packed = scripts.map(file => gzipSync(readFileSync(join(PAGE, file))).length);
  expect(packed.reduce((sum, size) => sum + size, 0)).toBeLessThan(300_000);
});
