import { contextBridge, type IpcRendererEvent, ipcRenderer } from 'electron';
import { createPageObject } from '../../../bridge/page-object.ts';

const link = {
  invoke: (channel: string, ...args: unknown[]) => ipcRenderer.invoke(channel, ...args),
  listen(channel: string, listener: (value: unknown) => void) {
    const own = (_event: IpcRendererEvent, value: unknown) => listener(value);
    ipcRenderer.on(channel, own);
    return () => void ipcRenderer.off(channel, own);
  },
};
contextBridge.exposeInMainWorld('pelorin', createPageObject(link, process.platform));
