/** A refusal of the program itself. Its message was written for the seller and is shown as it stands. */
export class Refusal extends Error {}
