import type { PackageForm } from './package-form.ts';
import type { PackageWork } from './package-work.ts';

/** What every part of the page is given. It never changes: each part follows what it shows by itself. */
export interface PackageParts {
  work: PackageWork;
  form: PackageForm;
}
