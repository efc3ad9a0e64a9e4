export { findBrowser } from '../host/platform/chromium/find-browser.mjs';
