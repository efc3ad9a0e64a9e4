// npm run build: what the program is started or packaged from.
import { build } from './builds.mjs';
import { installPackages } from './set-up.mjs';

installPackages();
if (!(await build())) process.exit(1);
