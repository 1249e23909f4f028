import type { MenuEntry } from './runtime/desktopRuntime.ts';

const SEPARATOR: MenuEntry = { type: 'separator' };

export function applicationMenu(isAMac: boolean, isInstalled: boolean): MenuEntry[] {
  const forDevelopment: MenuEntry[] = [
    SEPARATOR,
    { role: 'reload' },
    { role: 'forceReload' },
    { role: 'toggleDevTools' },
  ];
  return [
    ...(isAMac ? [{ role: 'appMenu' } as const] : []),
    { role: 'editMenu' },
    {
      label: 'View',
      submenu: [
        { role: 'resetZoom' },
        { role: 'zoomIn' },
        { role: 'zoomOut' },
        SEPARATOR,
        { role: 'togglefullscreen' },
        ...(isInstalled ? [] : forDevelopment),
      ],
    },
    { role: 'windowMenu' },
  ];
}
