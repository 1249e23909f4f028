import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { builtInSettings } from './scripts/builtInSettings.ts';
import { openSourceLicences } from './scripts/licences.ts';

/** The screens, as every web view and browser that they run in is served them. */
export default defineConfig({
  root: 'screens',
  plugins: [react(), openSourceLicences(import.meta.dirname)],
  define: builtInSettings(),
  // Copied as it is: what must run where the screens can't.
  publicDir: join(import.meta.dirname, 'screens', 'plain'),
  build: {
    outDir: join(import.meta.dirname, 'out', 'screens'),
    emptyOutDir: true,
    target: 'chrome111',
    sourcemap: true,
    // One sheet: the layers' order must stand before the first rule, whatever is loaded when.
    cssCodeSplit: false,
    // The scripts' preloading needs none of it from Chromium 66 on, and it fetches.
    modulePreload: { polyfill: false },
    // What the first screen needs is a little more than Vite's 500.
    chunkSizeWarningLimit: 600,
    rolldownOptions: {
      treeshake: {
        // Then what a lazy page alone takes from the kit is loaded with that page.
        moduleSideEffects: (id) => !/\.tsx?$/.test(id) || id.endsWith('/main.tsx'),
      },
    },
  },
});
