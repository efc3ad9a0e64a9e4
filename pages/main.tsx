/*
 * Starts the client in the page: makes the session, sets the page-wide handlers and mounts the app
 * inside an error boundary.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { ClientApp } from './shell/client-app.tsx';
import { RendererErrorBoundary } from './shell/renderer-error-boundary.tsx';
import { createClientSession } from './shell/session/client-session.ts';
import { ignoreAnimationTurns, refuseStrayDrops } from './ui/index.ts';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element');

/**
 * Made outside React, so the repeated rendering of StrictMode during development doesn't create a
 * second session.
 */
const client = createClientSession();
refuseStrayDrops();
ignoreAnimationTurns();
createRoot(root).render(
  <StrictMode>
    <RendererErrorBoundary>
      <ClientApp client={client} />
    </RendererErrorBoundary>
  </StrictMode>,
);
