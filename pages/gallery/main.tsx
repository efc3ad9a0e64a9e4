import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { Layer } from '../ui/index.ts';
import { ComposerExample } from './composer-example.tsx';
import { Controls } from './controls.tsx';
import { ImagePage } from './image-page.tsx';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element');

const query = new URLSearchParams(location.search);
const composer = query.get('composer');
const page = composer ? <ComposerExample state={composer} /> : query.has('image') ? <ImagePage /> : <Controls />;

createRoot(root).render(
  <StrictMode>
    <Layer>{page}</Layer>
  </StrictMode>,
);
