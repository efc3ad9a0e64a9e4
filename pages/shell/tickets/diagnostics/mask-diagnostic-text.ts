import { maskTextFields, maskTokens, redacted, secretName } from '../../../../bridge/mask-secrets.ts';

/** A secret in running text ends at the next comma, blank or brace. Names that only end like one of these count too. */
const secretInText = /(access_token|captcha_token|verification_token|password|code)\s*[:=]\s*[^,\s}]+/gi;

/** JSON may write its slashes escaped. */
const webAddress = /https?:(?:\\*\/|\\+u002f){2}[^\s"，。]+/gi;

/** The text as support may read it: without tokens, passwords, codes, prompts and web addresses. */
export function sanitizeTicketDiagnosticText(text: string): string {
  return maskTextFields(maskTokens(text), ({ name, opening, escaped }) => {
    if (name === 'prompt') return escaped ? opening : '"prompt":"';
    // A bare "code" may sign somebody in; "error_code" and the like help support.
    return name === 'code' || secretName.test(name) ? opening : undefined;
  })
    .replace(secretInText, `$1=${redacted}`)
    .replace(webAddress, '<url>')
    .trim();
}
