import { defineConfig } from 'vite';

/**
 * Builds scripts for Node beside the page: the host, and the process that keeps a shared drawing. The
 * database stays an external dependency, since it includes a native binary.
 */
export default defineConfig({
  publicDir: false,
  ssr: { noExternal: ['ws'] },
  build: {
    ssr: true,
    outDir: 'dist/host',
    target: 'node20',
    emptyOutDir: true,
    rolldownOptions: { input: ['host/start.ts', 'host/rooms/keep-room.ts'] },
  },
});
