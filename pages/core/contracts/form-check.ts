/** What the check of a video form found: codes that stay the same and the customer's texts, one for each code. */
export interface VideoValidationResult {
  valid: boolean;
  errorCodes: string[];
  messages: string[];
}

export type FormRule = readonly [broken: boolean, code: string, message: string];

/** Collects the broken rules in their order. A code appears once, with the message that came first. */
export function checkForm(rules: readonly FormRule[]): VideoValidationResult {
  const faults = new Map<string, string>();
  for (const [broken, code, message] of rules) {
    if (broken && !faults.has(code)) faults.set(code, message);
  }
  return { valid: faults.size === 0, errorCodes: [...faults.keys()], messages: [...faults.values()] };
}
