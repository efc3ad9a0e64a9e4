/**
 * Lets a list mix bare values and full choices: `readChoices` turns 3 into value 3 labelled "3"
 * and passes objects through unchanged.
 */
export type Choice<V extends string | number> = { value: V; label: string; disabled?: boolean; title?: string };

/** A plain value is its own label. */
export type Choices<V extends string | number> = readonly (V | Choice<V>)[];

export function readChoices<V extends string | number>(choices: Choices<V>): Choice<V>[] {
  return choices.map((choice) => (typeof choice === 'object' ? choice : { value: choice, label: String(choice) }));
}
