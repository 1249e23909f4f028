import { defineConfig } from 'vite';
import { builtInSettings } from './scripts/builtInSettings.ts';

/** A sandboxed window runs one script before its page, which can ask for Electron and nothing else. */
export default defineConfig({
  define: builtInSettings(),
  build: {
    outDir: 'out',
    emptyOutDir: false,
    target: 'node24',
    ssr: 'programs/main/bridge/electronHead.ts',
    minify: false,
    rolldownOptions: {
      external: ['electron'],
      output: { format: 'cjs', entryFileNames: 'bridge.cjs' },
    },
  },
});
