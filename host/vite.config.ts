import { defineConfig } from 'vite';

/**
 * Plain scripts for Node, beside the built page: the host's and that of the processes which keep shared drawings. Only
 * their store stays outside: it brings a binary.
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
