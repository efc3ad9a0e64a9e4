import { createContext, useContext } from 'react';

type Ground = {
  /** Where dialogs and menus are put: null while it is being mounted, undefined for the body. */
  element: HTMLElement | null | undefined;
  active: boolean;
};

export const GroundContext = createContext<Ground>({ element: undefined, active: true });

export const useGround = () => useContext(GroundContext);

/** Whether the page shows: it can lie behind another one, or behind the sign-in view. */
export const useLayerActive = (): boolean => useGround().active;
