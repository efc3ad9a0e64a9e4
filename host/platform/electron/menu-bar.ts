import { app, Menu, type MenuItemConstructorOptions } from 'electron';

/**
 * Nobody sees the menu bar, but its keys work, and Electron's own ones reload the page and end the program. The packaged
 * program keeps only what the seller may press. To be called before Electron is ready, or it has added its own.
 */
export function replaceOwnMenu(): void {
  if (!app.isPackaged) return;
  Menu.setApplicationMenu(null);
  app.once('ready', () => {
    const submenu: MenuItemConstructorOptions[] = [
      { role: 'resetZoom', label: '实际大小' },
      { role: 'zoomIn', label: '放大' },
      // Its own key is "+", which takes Shift.
      { role: 'zoomIn', label: '放大', accelerator: 'CmdOrCtrl+=' },
      { role: 'zoomOut', label: '缩小' },
      { role: 'togglefullscreen', label: '全屏' },
    ];
    Menu.setApplicationMenu(Menu.buildFromTemplate([{ label: '显示', submenu }]));
  });
}
