import { Refusal } from '../base/refusal.ts';

/** What the service has made could not be fetched. That says nothing against the folder for which it was made. */
export class Unfetched extends Refusal {}
