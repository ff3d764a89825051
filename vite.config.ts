import { defineConfig } from 'vite';

/** Relative addresses, so that the built page also runs from a sub-folder of any web server. */
export default defineConfig({
  base: './',
  build: { outDir: 'dist/page', target: 'es2023', sourcemap: false, chunkSizeWarningLimit: 1500 },
  worker: { format: 'es' },
  // Loaded on first use; finding them only then would reload the page while someone draws. The shaper finds its other half
  // by its own address, and so has to keep that.
  optimizeDeps: { include: ['bidi-js', 'opentype.js'], exclude: ['harfbuzzjs'] },
});
