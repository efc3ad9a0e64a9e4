/*
 * Asks the user through Electron's native dialogs and turns each result into a plain value: a list
 * of paths, one path or the index of a button. Cancelling is no error: the file dialogs then give
 * an empty list or ''. A dialog belongs to the window that `owner` finds, and opens on its own
 * where there is none.
 */
import { app, BrowserWindow, dialog, type OpenDialogOptions } from 'electron';
import type { PickOptions, Platform } from '../platform.ts';
import { existingFolder } from './existing-folder.ts';

export const dialogs: Pick<Platform, 'pickOpen' | 'pickSave' | 'ask'> = {
  async pickOpen({ folder, many, ...texts }) {
    const properties: OpenDialogOptions['properties'] = folder ? ['openDirectory', 'createDirectory'] : ['openFile'];
    if (many) properties.push('multiSelections');
    const options = { ...fileOptions(texts), properties };
    // Holds the dialog back for two seconds at most; file dialogs take their start as it is.
    if (folder && options.defaultPath) options.defaultPath = await existingFolder(options.defaultPath);
    const window = owner();
    const chosen = await (window ? dialog.showOpenDialog(window, options) : dialog.showOpenDialog(options));
    return chosen.canceled ? [] : chosen.filePaths;
  },

  async pickSave(texts) {
    const options = fileOptions(texts);
    const window = owner();
    const chosen = await (window ? dialog.showSaveDialog(window, options) : dialog.showSaveDialog(options));
    return chosen.canceled ? '' : chosen.filePath;
  },

  async ask({ kind, cancel, standsAlone, ...texts }) {
    // Enter and Escape both give the index in `cancel`, so neither key agrees by accident.
    const options = { ...texts, type: kind, defaultId: cancel, cancelId: cancel, noLink: true };
    if (standsAlone) app.focus({ steal: true });
    const window = standsAlone ? undefined : owner();
    const chosen = await (window ? dialog.showMessageBox(window, options) : dialog.showMessageBox(options));
    return chosen.response;
  },
};

/** The window in use, else the one that is there. */
const owner = () => BrowserWindow.getFocusedWindow() ?? BrowserWindow.getAllWindows().find((one) => one.isVisible());

const fileOptions = ({ path: defaultPath, ...texts }: PickOptions) => ({ ...texts, defaultPath });
