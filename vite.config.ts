import { defineConfig } from 'vite';
import { builtInSettings } from './scripts/builtInSettings.ts';

/** Every program that is built, by the name that it gets in out/. */
const PROGRAMS: Record<string, string> = {
  main: 'shell/desktop/runtime/electron/main.ts',
  mainOverChromium: 'shell/desktop/runtime/chromium/main.ts',
  capture: 'shell/capture/process/main.ts',
  sendingThread: 'shell/capture/sending/sendingThread.ts',
  finish: 'shell/finish/process/main.ts',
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
