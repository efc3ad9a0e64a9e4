// npm test: everything that must hold before a change may land.
import { lint, pageTests, programTests, runChecks, types, unitTests } from './checks.mjs';
import { installBrowser, installPackages } from './set-up.mjs';

installPackages();
installBrowser();
await runChecks([types, lint, unitTests, pageTests, programTests]);
