/** Runs in the window before each page's own scripts, apart from them. */
import { contextBridge, ipcRenderer } from 'electron';
import { createOndravalDesktop } from './ondravalDesktop.ts';

contextBridge.exposeInMainWorld(
  'ondravalDesktop',
  createOndravalDesktop({
    commandLine: process.argv,
    request: (channel, ...given) => ipcRenderer.invoke(channel, ...given),
    listen(channel, listener) {
      const hear = (_event: unknown, value: unknown): void => listener(value);
      ipcRenderer.on(channel, hear);
      return () => void ipcRenderer.removeListener(channel, hear);
    },
  }),
);
