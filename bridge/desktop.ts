/*
 * Declares the page's calls for window control and for opening or choosing folders. Both tables
 * are spread into one object with those of other areas, so a name used twice would silently keep
 * only the later operation.
 */
import { operation } from './operation.ts';

export type WindowMode = 'auth' | 'workspace';

/**
 * None of these replies carries a value; an untrusted sender shows only as a rejection.
 */
export const windowOperations = {
  setWindowMode: operation<[mode: WindowMode], void>('set-window-mode'),
  minimizeWindow: operation<[], void>('minimize-window'),
  toggleMaximizeWindow: operation<[], void>('toggle-maximize-window'),
  closeWindow: operation<[], void>('close-window'),
  quitAppForUpdate: operation<[], void>('quit-app-for-update'),
};

export const folderOperations = {
  openExternal: operation<[address: string], void>('open-external'),
  openPath: operation<[path: string], void>('open-path'),
  /** The chosen folder; '' when cancelled. */
  selectDirectory: operation<[current?: string], string>('select-directory'),
  getDefaultOutputRoot: operation<[], string>('get-default-output-root'),
  getDefaultCacheRoot: operation<[], string>('get-default-cache-root'),
};
