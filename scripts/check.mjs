// npm run check: what needs neither a build nor a browser, for use while working.
import { lint, runChecks, types, unitTests } from './checks.mjs';
import { installPackages } from './set-up.mjs';

installPackages();
await runChecks([types, lint, unitTests]);
