import { defineConfig } from 'vite';

/** One plain script for Node, beside the built page. Only the store of rooms stays outside: it brings a binary. */
export default defineConfig({
  publicDir: false,
  ssr: { noExternal: ['ws'] },
  build: { ssr: 'host/start.ts', outDir: 'dist/host', target: 'node20', emptyOutDir: true },
});
