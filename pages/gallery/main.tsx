import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { Layer } from '../ui/index.ts';
import { Controls } from './controls.tsx';
import { ImagePage } from './image-page.tsx';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element');

createRoot(root).render(
  <StrictMode>
    <Layer>{location.search === '?image' ? <ImagePage /> : <Controls />}</Layer>
  </StrictMode>,
);
