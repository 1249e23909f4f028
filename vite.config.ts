import { defineConfig } from 'vite';
import { builtInSettings } from './scripts/builtInSettings.ts';

/** Every program that is built, by the name that it gets in out/. */
const PROGRAMS: Record<string, string> = {
  main: 'programs/main/runtime/electron/main.ts',
  mainOverChromium: 'programs/main/runtime/chromium/main.ts',
  capture: 'programs/capture/process/main.ts',
  sendingThread: 'programs/capture/sending/sendingThread.ts',
  finish: 'programs/finish/process/main.ts',
};

export default defineConfig({
  define: builtInSettings(),
  build: {
    outDir: 'out',
    emptyOutDir: true,
    target: 'node24',
    ssr: true,
    minify: false,
    sourcemap: true,
    rolldownOptions: {
      input: PROGRAMS,
      external: ['electron'],
      output: { entryFileNames: '[name].js', chunkFileNames: 'parts/[name]-[hash].js' },
    },
  },
});
