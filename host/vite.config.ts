import { defineConfig } from 'vite';

/** One plain script for Node, beside the built page. */
export default defineConfig({
  publicDir: false,
  ssr: { noExternal: ['ws'] },
  build: { ssr: 'host/start.ts', outDir: 'dist/host', target: 'node20', emptyOutDir: true },
});
