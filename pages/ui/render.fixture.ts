import type { ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach } from 'vitest';
import { pressElsewhere } from './second-click.fixture.ts';

/** Where `render` shows things. Whoever imports this file gets a new one, and empty page stores, for each test. */
export let box: HTMLElement;
let root: Root;

export const render = (content: ReactNode): void => root.render(content);

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  pressElsewhere();
  box = document.body.appendChild(document.createElement('div'));
  root = createRoot(box);
});

afterEach(() => {
  root.unmount();
  box.remove();
});
