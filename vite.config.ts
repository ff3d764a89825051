import { defineConfig, type Plugin } from 'vite';

/**
 * The shaper awaits its other half while it is loaded. One module that does so keeps the bundler from joining small ones
 * anywhere in the program, which makes the start script a quarter larger: who loads it awaits `ready` instead.
 */
const shaperReady: Plugin = {
  name: 'shaper-ready',
  transform(code, id) {
    if (!id.includes('/harfbuzzjs/dist/index.mjs')) return null;
    const started = code.replace(
      'init(await createHarfBuzz());',
      'export const ready = createHarfBuzz().then(init);',
    );
    if (started === code) this.error('The shaper is no longer loaded as it was.');
    return started;
  },
};

/** Relative addresses, so that the built page also runs from a sub-folder of any web server. */
export default defineConfig({
  base: './',
  build: {
    outDir: 'dist/page',
    target: 'es2023',
    sourcemap: false,
    chunkSizeWarningLimit: 1500,
    rolldownOptions: { external: ['module'] }, // The shaper imports it in Node alone.
  },
  worker: { format: 'es' },
  plugins: [shaperReady],
  // Loaded on first use; finding them only then would reload the page while someone draws. The shaper finds its other half
  // by its own address, and so has to keep that.
  optimizeDeps: {
    include: ['@noble/hashes/legacy.js', '@noble/hashes/sha2.js', 'bidi-js', 'opentype.js'],
    exclude: ['harfbuzzjs'],
  },
});
