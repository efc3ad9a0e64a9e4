import { useState } from 'react';
import { installationKeys } from '../../core/base/storage-keys.ts';

/** A yes or no that outlives the program, kept as one of two words. Without a word it is no. */
function useStoredChoice(key: string, yes: string, no: string): [boolean, () => void] {
  const [isOn, setOn] = useState(() => read(key) === yes);
  const toggle = () => {
    setOn(!isOn);
    try {
      localStorage.setItem(key, isOn ? no : yes);
    } catch {
      // The choice holds until the canvas is closed.
    }
  };
  return [isOn, toggle];
}

function read(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export const useDarkBoard = () => useStoredChoice(installationKeys.canvasColorMode, 'dark', 'light');

export const useMinimapOpen = () => useStoredChoice(installationKeys.canvasMinimapOpen, '1', '0');
