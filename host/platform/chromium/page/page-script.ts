// Built as a script of its own, since only its text reaches the page (see rolldown.config.mjs).
export { fetchLocalSchemes } from './fetch-local-schemes.ts';
export { installBridge } from './install-bridge.ts';
