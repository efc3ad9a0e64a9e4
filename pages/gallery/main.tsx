/*
 * Starts the gallery and picks by the address's query what it shows; without a known word it shows
 * all the controls.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { Layer } from '../ui/index.ts';
import { AgentPreview } from './agent-preview.tsx';
import { ComposerExample } from './composer-example.tsx';
import { Controls } from './controls.tsx';
import { EditorExample } from './editor-example.tsx';
import { ImagePage } from './image-page.tsx';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element');

const query = new URLSearchParams(location.search);
const composer = query.get('composer');

/**
 * The first match wins, so `?composer=busy&image` shows the composer. `composer` needs a value, as
 * an empty one is falsy and falls through; the other words only have to be present.
 */
function chosenPage() {
  if (composer) return <ComposerExample state={composer} />;
  if (query.has('editor')) return <EditorExample />;
  if (query.has('agent')) return <AgentPreview />;
  return query.has('image') ? <ImagePage /> : <Controls />;
}

createRoot(root).render(
  <StrictMode>
    <Layer>{chosenPage()}</Layer>
  </StrictMode>,
);
